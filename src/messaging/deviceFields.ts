import { platform, service } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { usersStore } from '@/app/storage/timedPrefsCache'
import { activeLanguage } from '@/l10n/languages'

/** In the order in which they are written. */
const fieldNames = [
  'fcm_token',
  'app_instance_id',
  'platform',
  'language',
  'timezone',
  'timezone_offset_minutes',
] as const
type DeviceField = (typeof fieldNames)[number]

/** What this run knows about the device. Whoever signs in later gets it too. */
const known = service(() => new Map<DeviceField, string | number>())

/** Keeps a fact about this device with the signed-in person, for the messages that the backend sends them. */
export async function persistDeviceField(name: DeviceField, value: string | number): Promise<boolean> {
  known().set(name, value)
  try {
    await usersStore().writeStored(name, value)
    return true
  } catch (error) {
    logWarning(`CloudMessaging=> Failed to persist ${name}`, error)
    return false
  }
}

async function repersistDeviceFields(): Promise<void> {
  for (const name of fieldNames) {
    const value = known().get(name)
    if (value !== undefined) await persistDeviceField(name, value)
  }
}

async function persistToken(token: string | null, event: string): Promise<void> {
  if (token && (await persistDeviceField('fcm_token', token))) logAnalyticsEvent(event)
}

/** Tells the backend about this device now, after every change of its token, and for everybody who signs in on it. */
export async function followDeviceFields(): Promise<void> {
  const { cloud, device } = platform()
  let uid = cloud.auth.user.value?.uid
  cloud.auth.user.listen((user) => {
    if (user?.uid === uid) return
    uid = user?.uid
    if (uid) void repersistDeviceFields()
  })
  cloud.messaging.token.listen((token) => void persistToken(token, 'notif_token_change'))
  await persistToken(cloud.messaging.token.value, 'notif_token_save')
  const { id, offsetMinutes } = device.timeZone()
  await persistDeviceField('language', activeLanguage.value)
  await persistDeviceField('timezone', id)
  await persistDeviceField('timezone_offset_minutes', offsetMinutes)
  await persistDeviceField('platform', 'android') // what published rules and the backend's messages go by
}
