// Ends this process with the one that started it. Ended by its id, npm ends its shell alone, and the server would stay on its port.
const parent = process.ppid
setInterval(() => process.ppid === parent || process.kill(process.pid, 'SIGTERM'), 500).unref()
