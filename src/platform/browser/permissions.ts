import type { PermissionKind, PermissionStatus, Permissions } from '@/platform/permissions'

// `prompt`: the question was not asked yet, so asking makes sense. A refusal can only be taken back in the browser.
const statusOf: Record<PermissionState, PermissionStatus> = {
  granted: 'granted',
  prompt: 'denied',
  denied: 'permanentlyDenied',
}

async function status(kind: PermissionKind): Promise<PermissionStatus> {
  // The file chooser hands out only what a person picks.
  if (kind === 'photos') return 'granted'
  if (kind === 'notifications') {
    if (typeof Notification === 'undefined') return 'restricted'
    return statusOf[Notification.permission === 'default' ? 'prompt' : Notification.permission]
  }
  if (!navigator.mediaDevices) return 'restricted'
  try {
    return statusOf[(await navigator.permissions.query({ name: kind as PermissionName })).state]
  } catch {
    // Some browsers do not tell. Devices have names only for pages that may use them.
    const devices = await navigator.mediaDevices.enumerateDevices()
    const input = kind === 'camera' ? 'videoinput' : 'audioinput'
    return devices.some((device) => device.kind === input && device.label) ? 'granted' : 'denied'
  }
}

export const permissions: Permissions = {
  status,
  async request(kind) {
    const now = await status(kind)
    if (now !== 'denied') return now
    if (kind === 'notifications') {
      await Notification.requestPermission()
      return status(kind)
    }
    try {
      const stream = await navigator.mediaDevices.getUserMedia({
        video: kind === 'camera',
        audio: kind === 'microphone',
      })
      for (const track of stream.getTracks()) track.stop()
      return 'granted'
    } catch (error) {
      // Without a device there is nothing that a person could allow.
      return (error as Error).name === 'NotFoundError' ? 'restricted' : status(kind)
    }
  },
}
