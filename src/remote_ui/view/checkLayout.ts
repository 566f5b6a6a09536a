import { checkDataPaths, checkImportsAndWidgets, collectDataPaths, collectSlotUsage } from '@/remote_ui/format/checks'
import type { Libraries } from '@/remote_ui/format/libraries'
import { parseLibraryCached } from '@/remote_ui/format/parse'
import type { LayoutLibrary } from '@/remote_ui/format/tree'
import type { FailureReason } from '@/remote_ui/packages/copies'
import type { Values } from '@/remote_ui/view/liveValues'

/** What a host gives to its layout. A layout that needs more cannot show there. */
export interface LayoutOffer {
  readonly libraries: Libraries
  readonly slots: readonly string[]
  readonly data: Values
}

export interface LayoutFault {
  readonly reason: FailureReason
  /** The library, widget, slot or data path at fault; empty for a text that does not parse. */
  readonly detail: string
  /** What is wrong: the end of a sentence that begins with the layout, in short and in full. */
  readonly summary: string
  readonly message: string
}

export type CheckedLayout = { readonly layout: LayoutLibrary } | { readonly fault: LayoutFault }

/** Whether a layout can be drawn here, found out without drawing it. Without an offer it only has to parse. */
export function checkLayout(text: string, offer: LayoutOffer | null): CheckedLayout {
  let layout: LayoutLibrary
  try {
    layout = parseLibraryCached(text)
  } catch (error) {
    return fault('parse', '', 'failed to parse', `does not parse: ${error}`)
  }
  if (!offer) return { layout }
  const problem = checkImportsAndWidgets(layout, offer.libraries)
  if (problem) return fault('brick', problem.subject, 'cannot render', problem.message)
  const { slots, error } = collectSlotUsage(layout)
  const slotSummary = 'places a slot this page does not offer'
  if (error) return fault('brick', 'AppSlot', slotSummary, error)
  const slot = [...slots.keys()].find((name) => !offer.slots.includes(name))
  if (slot !== undefined) return fault('brick', slot, slotSummary, `places the slot "${slot}"`)
  const absent = checkDataPaths(collectDataPaths(layout), offer.data)
  if (absent) return fault('data', absent.subject, 'reads data this app does not provide', absent.message)
  return { layout }
}

const fault = (reason: FailureReason, detail: string, summary: string, message: string): CheckedLayout => ({
  fault: { reason, detail, summary, message },
})
