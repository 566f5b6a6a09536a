import type { Cloud, CloudHost, FirebaseSettings } from '@/platform/cloud/cloud'
import { openEmbeddedCloud } from '@/platform/cloud/embedded/embeddedCloud'

/** The cloud of this build: the embedded backend, or the project that the build settings name. */
export async function openCloud(firebase: FirebaseSettings | null, host: CloudHost): Promise<Cloud> {
  if (!firebase) return openEmbeddedCloud(host)
  const { openFirebaseCloud } = await import('@/platform/cloud/firebase/firebaseCloud')
  return openFirebaseCloud(firebase, host)
}
