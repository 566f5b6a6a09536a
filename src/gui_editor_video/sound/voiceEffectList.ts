/*
 * Starts one load of the catalogue for all readers and publishes it through a notifier that holds
 * null until then. Names are looked up in whatever has arrived, so a failed load leaves them
 * empty.
 */
import { service } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import type { ContentData } from '@/content/catalogue'
import { loadContentSections } from '@/content/contentFiles'
import { itemName } from '@/content/itemTitle'
import { ValueNotifier } from '@/platform/notifier'

const path = 'packages/gui_editor_video/assets/audio_filters/config.json'

/** The voice effects of the catalogue, once they are loaded. */
export const voiceEffectList = service(() => {
  const list = new ValueNotifier<ContentData | null>(null)
  loadContentSections(path).then(
    (content) => {
      list.value = content
    },
    (error) => logWarning('The voice effects cannot be listed', error),
  )
  return list
})

/** What an effect is called; empty while nobody knows. */
export function voiceEffectName(id: string | undefined): string {
  // Without an id the list isn't even asked for, so a sound without an effect needs no catalogue.
  const items = id ? voiceEffectList().value?.sections.flatMap(({ mediaItems }) => mediaItems) : []
  const item = items?.find(({ metadata }) => metadata.attachments?.[0] === id)
  return item ? itemName(item) : ''
}
