import { platform } from '@/app/environment'
import type { FeatureKind } from '@/app/features'
import { isJsonObject, type JsonObject } from '@/app/json'
import { logError, logInfo } from '@/app/logging/log'
import { notificationStore } from '@/app/storage/timedPrefsCache'

/** What reminders are about, by the feature whose saved work makes them needless. */
const notificationTypes: { readonly [feature in FeatureKind]?: string } = {
  textToImage: 'aiCreate',
  avatar: 'avatarCreate',
  edit: 'editor',
}
const basketKey = 'notificationBasket'

async function readBasketItems(): Promise<JsonObject[]> {
  const items = (await notificationStore().readStoredValue(basketKey, 'json'))?.items
  return Array.isArray(items) ? items.filter(isJsonObject) : []
}

/** When a reminder that still waits will come; nothing for one without a time, and for one that is over. */
function dueOf({ canceled_time, scheduledTime }: JsonObject, nowMs: number): number {
  const dueMs = canceled_time ? Number.NaN : Date.parse(String(scheduledTime))
  return dueMs > nowMs ? dueMs : Number.NaN
}

/** Takes back the latest reminder about this kind of work: the person has just saved or shared some. */
export async function cancelRelatedNotifications(feature: FeatureKind): Promise<void> {
  const type = notificationTypes[feature]
  if (!type) return logInfo(`No notification cancellation needed for project type: ${feature}`)
  try {
    const items = await readBasketItems()
    const now = new Date()
    const [latest] = items
      .filter((item) => item.notificationType === type && item.id !== undefined && dueOf(item, now.getTime()) > 0)
      .sort((one, other) => dueOf(other, now.getTime()) - dueOf(one, now.getTime()))
    if (!latest) return
    await platform().notices.cancel(String(latest.id))
    const canceled = { ...latest, canceled_time: now.toISOString() }
    await notificationStore().writeStored(basketKey, {
      items: items.map((item) => (item === latest ? canceled : item)),
    })
    logInfo(`Canceled latest ${type} notification: ${latest.id}`)
  } catch (error) {
    logError(`Failed to cancel related notifications for ${feature}`, error)
  }
}
