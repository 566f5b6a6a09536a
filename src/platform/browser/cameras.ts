import type { Cameras, Lens } from '@/platform/camera'
import { PlatformError } from '@/platform/errors'
import type { Files } from '@/platform/files'

export const recordingsFolder = 'recordings'

/** Who takes a picture in copies it at once, and a recording that was cut off at the next start. */
const keptMs = 7 * 24 * 60 * 60 * 1000

/** The cameras of the device. What draws, photographs and records is loaded with the first one that opens. */
export function openCameras(files: Files): Cameras {
  return {
    lenses,
    async open(lens, audio, draw, keeps) {
      if (!navigator.mediaDevices) throw new PlatformError('unsupported', 'Cameras open only over HTTPS')
      const { openCamera } = await import('@/platform/browser/camera')
      const camera = await openCamera(files, lens, audio, draw, keeps)
      for (const { path, modifiedMs } of files.list(recordingsFolder))
        if (Date.now() - modifiedMs > keptMs) void files.remove(path).catch(() => {})
      return camera
    },
  }
}

/** Of several on one side the main one comes first. */
export async function lenses(): Promise<Lens[]> {
  const devices = (await navigator.mediaDevices?.enumerateDevices()) ?? []
  const inputs = devices.filter((device) => device.kind === 'videoinput').sort((a, b) => numberOf(a) - numberOf(b))
  const found = inputs.map((device): Lens => ({ id: device.deviceId, facing: facingOf(device) }))
  // Before the first permission a browser tells that there are cameras, but not which.
  return found.some((lens) => lens.id) || !found.length
    ? found
    : [
        { id: '', facing: 'back' },
        { id: '', facing: 'front' },
      ]
}

/** Phones count their lenses from the one that they mean by "the camera": "camera2 0, facing back". */
const numberOf = ({ label }: MediaDeviceInfo): number => Number(/\bcamera2? (\d+)\b/i.exec(label)?.[1] ?? Infinity)

function facingOf(device: MediaDeviceInfo): Lens['facing'] {
  const { facingMode = [] } = (device as InputDeviceInfo).getCapabilities?.() ?? {}
  if (facingMode.includes('environment') || /back|rear|environment/i.test(device.label)) return 'back'
  if (facingMode.includes('user') || /front|user|facetime|integrated/i.test(device.label)) return 'front'
  return 'external'
}

/** Why a camera or microphone did not open. */
export function mediaError(cause: unknown, device: 'camera' | 'microphone'): PlatformError {
  const { name } = cause as Error
  if (name === 'NotAllowedError')
    return new PlatformError('permission-denied', `The ${device} may not be used`, { cause })
  if (name === 'NotFoundError' || name === 'OverconstrainedError')
    return new PlatformError('not-found', `There is no such ${device}`, { cause })
  if (name === 'NotReadableError') return new PlatformError('busy', `Another app uses the ${device}`, { cause })
  return new PlatformError('failed', `The ${device} does not start`, { cause })
}
