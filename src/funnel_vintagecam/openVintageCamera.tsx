/*
 * Pushes the camera as a dark page and returns the navigator's promise.
 */
import { navigator } from '@/app/routing/navigator'
import { CameraPage } from '@/funnel_vintagecam/camera/CameraPage'

export const openVintageCamera = (): Promise<unknown> =>
  navigator().push({ name: 'vin_camera', kind: 'page', theme: 'dark', content: <CameraPage /> })
