/*
 * Gathers the contracts of the app's services into one type, so that code can work with a Platform
 * without knowing which implementation stands behind it. Only types are imported, so this loads
 * none of those modules at run time.
 */
import type { Ads } from '@/platform/ads'
import type { Cameras, Microphone } from '@/platform/camera'
import type { Cloud } from '@/platform/cloud/cloud'
import type { Codec } from '@/platform/codec'
import type { Device } from '@/platform/device'
import type { Watch } from '@/platform/errors'
import type { Files } from '@/platform/files'
import type { Handover } from '@/platform/handover'
import type { Notices } from '@/platform/notices'
import type { Permissions } from '@/platform/permissions'
import type { Picker } from '@/platform/picker'
import type { Players } from '@/platform/player'
import type { Preferences } from '@/platform/preferences'

export interface HttpRequest extends Watch {
  method?: 'GET' | 'HEAD' | 'PUT' | 'POST'
  headers?: Record<string, string>
  body?: Blob | Uint8Array | string
}
export interface Platform {
  files: Files
  preferences: Preferences
  device: Device
  permissions: Permissions
  picker: Picker
  cameras: Cameras
  microphone: Microphone
  players: Players
  codec: Codec
  handover: Handover
  notices: Notices
  ads: Ads
  cloud: Cloud
  /**
   * A 404 resolves just as a 200 does, so the caller has to look at status before using body.
   */
  http(url: string, request?: HttpRequest): Promise<{ status: number; headers: Headers; body: Uint8Array }> // every status is an answer
}
