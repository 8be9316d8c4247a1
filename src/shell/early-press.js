// On a slow connection people see a form, fill it in and send it before its code is there. It is sent as soon as the code
// takes it: by itself the browser would load the page anew, and everything typed would be gone.
addEventListener('submit', (event) => {
  const { target: form, submitter: button } = event
  if (event.defaultPrevented || form.matches('[action], [method="dialog"]')) return
  event.preventDefault()
  if (button?.ariaBusy) return
  if (button) button.ariaBusy = 'true'
  setTimeout(() => {
    if (button) button.ariaBusy = null
    if (form.isConnected) form.requestSubmit(form.contains(button) ? button : null)
  }, 100)
})
