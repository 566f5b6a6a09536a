import { wait } from '@/app/logging/waits'
import type { TemplatePopup, TemplatePopupRequest } from '@/catalogue/popup/TemplatePopup'
import { ValueNotifier } from '@/platform/notifier'

/** The selection is drawn before the popup is asked for. */
const selectionMs = 300

/** The template chosen on a page, and its popup. */
export class TemplateChoice {
  readonly selected = new ValueNotifier(-1)

  constructor(readonly popup: TemplatePopup) {}

  /** Chooses a template and shows its popup. The one that is chosen already closes it, or shows it again. */
  async toggle(index: number, request: () => TemplatePopupRequest): Promise<void> {
    if (index === this.selected.value && this.popup.showing.value) {
      this.popup.close()
      return
    }
    this.selected.value = index
    await wait(selectionMs)
    if (this.selected.value === index) await this.popup.renderRemoteSurface(request())
  }

  /** Of a page that goes: nothing more appears. */
  drop(): void {
    this.selected.value = -1
    this.popup.close()
  }
}

interface TemplatePage<Template> {
  /** The page's sections in their order. */
  sections: readonly { readonly items: readonly Template[] }[]
  isOpen: () => boolean
  selectSection: (index: number) => void
  showPopup: (template: Template, index: number) => void
}

/** On a page that was opened for one template: turns to its section, and then shows its popup. */
export async function openTemplatePopupById<T extends { readonly id: string }>(
  id: string,
  { sections, isOpen, selectSection, showPopup }: TemplatePage<T>,
): Promise<void> {
  await wait(500)
  const place = sections.findIndex(({ items }) => items.some((item) => item.id === id))
  const items = sections[place]?.items
  if (!isOpen() || !items) return
  selectSection(place)
  await wait(selectionMs)
  const index = items.findIndex((item) => item.id === id)
  if (isOpen()) showPopup(items[index]!, index)
}
