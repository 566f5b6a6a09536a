import type { Cloud, FirebaseSettings } from '@/platform/cloud/cloud'
import { openEmbeddedCloud } from '@/platform/cloud/embedded/embeddedCloud'
import type { Device } from '@/platform/device'
import type { Notices } from '@/platform/notices'
import type { Preferences } from '@/platform/preferences'

/** What both clouds need of the rest of the platform. */
export interface CloudHost {
  preferences: Preferences
  notices: Notices
  device: Pick<Device, 'lifecycle' | 'online' | 'links' | 'firstLink'>
}

/** The cloud of this build: the embedded backend, or the project that the build settings name. */
export async function openCloud(firebase: FirebaseSettings | null, host: CloudHost): Promise<Cloud> {
  if (!firebase) return openEmbeddedCloud(host)
  const { openFirebaseCloud } = await import('@/platform/cloud/firebase/firebaseCloud')
  return openFirebaseCloud(firebase, host)
}
