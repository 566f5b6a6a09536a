/*
 * Renders the canvas in a real browser with a hand-made session and swaps its live preview, to
 * prove that the old one is taken away when the new one is mounted.
 */
import { expect, it } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { LivePhoto } from '@/engine/looks/livePhoto'
import { EditorCanvas } from '@/gui_editor/canvas/EditorCanvas'
import type { EditSession } from '@/gui_editor/session/EditSession'
import type { Shown } from '@/gui_editor/session/StepPictures'
import { PanZoomController } from '@/gui_widgets/images/panZoom'
import { ValueNotifier } from '@/platform/notifier'

/** A live preview that shows a word. */
const livePhoto = (word: string) =>
  ({
    // Keeps to the contract the canvas relies on: mounting returns the function that removes what
    // was added.
    mount(host: HTMLElement) {
      const element = document.createElement('p')
      element.textContent = word
      host.append(element)
      return () => element.remove()
    },
  }) as LivePhoto

it('shows the live preview of now, also when one follows another', async () => {
  const image = await createImageBitmap(new ImageData(40, 30))
  // Holds just the values that the canvas reads. The null path keeps it from decoding a larger
  // picture, so no codec is needed.
  const session = {
    shown: new ValueNotifier<Shown | null>({ image, width: 40, height: 30, path: null }),
    compared: new ValueNotifier(null),
    live: new ValueNotifier<LivePhoto | null>(livePhoto('first')),
  }
  const controller = new PanZoomController()
  await render(
    <EditorCanvas session={session as unknown as EditSession} controller={controller} onOverlay={() => {}} />,
  )
  await expect.element(page.getByText('first')).toBeInTheDocument()
  session.live.value = livePhoto('second')
  await expect.element(page.getByText('second')).toBeInTheDocument()
  // Checked after the second word has appeared, so the swap has already happened.
  await expect.element(page.getByText('first')).not.toBeInTheDocument()
})
