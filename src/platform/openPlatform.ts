/*
 * Puts together a Platform from its browser parts, in the order in which they need each other. The
 * cloud is handed the notices and the device, so it waits for both, while the files open
 * alongside. The parts that work on files are made last. If opening the files, the device or the
 * cloud rejects, the whole call rejects.
 */
import { openAds } from '@/platform/browser/ads'
import { openCameras } from '@/platform/browser/cameras'
import { openCodec } from '@/platform/browser/codec'
import { openDevice } from '@/platform/browser/device'
import { openFiles } from '@/platform/browser/files'
import { openHandover } from '@/platform/browser/handover'
import { http } from '@/platform/browser/http'
import { openMicrophone } from '@/platform/browser/microphone'
import { openNotices, registerServiceWorker } from '@/platform/browser/notices'
import { permissions } from '@/platform/browser/permissions'
import { openPicker } from '@/platform/browser/picker'
import { openPlayers } from '@/platform/browser/players'
import { preferences } from '@/platform/browser/preferences'
import type { FirebaseSettings } from '@/platform/cloud/cloud'
import { openCloud } from '@/platform/cloud/openCloud'
import type { Platform } from '@/platform/platform'

/** What the app stands on in a browser. Fails only where the app could keep nothing. */
export async function openPlatform(firebase: FirebaseSettings | null): Promise<Platform> {
  // Made ahead of the parallel part because openCloud takes it.
  const notices = openNotices(preferences, registerServiceWorker())
  // The cloud signs in while the index of the files is read.
  const [files, { device, cloud }] = await Promise.all([
    openFiles(),
    openDevice().then(async (device) => ({
      device,
      cloud: await openCloud(firebase, { preferences, notices, device }),
    })),
  ])
  // Nothing is awaited from here on: each opener that takes files gets them already open.
  return {
    files,
    preferences,
    device,
    permissions,
    picker: openPicker(files),
    cameras: openCameras(files),
    microphone: openMicrophone(files),
    players: openPlayers(files),
    codec: openCodec(files),
    handover: openHandover(files),
    notices,
    ads: openAds(files),
    cloud,
    http,
  }
}
