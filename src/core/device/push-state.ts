/** Whether this device can be sent alerts, and whether it may. */
export function pushState() {
  const supported = 'serviceWorker' in navigator && 'PushManager' in window && 'Notification' in window
  return { supported, permission: 'Notification' in window ? Notification.permission : 'unsupported' }
}
