/*
 * Drives the text panel in a real browser: it writes two texts through the field and the Add
 * button, then checks which of them carries data-selected. The panel takes its overlay and stage
 * from context and its picture size from the session, so a small stage component and a plain
 * session object provide them.
 */
import { useState } from 'react'
import { beforeEach, expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { type EditingStage, StageContext } from '@/editing/canvas/stage'
import type { Engine } from '@/engine/engine'
import type { EditSession } from '@/gui_editor/session/EditSession'
import { SessionContext } from '@/gui_editor/session/useSession'
import { Panel } from '@/gui_editor/tools/addText/TextPanel'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { ValueNotifier } from '@/platform/notifier'

beforeEach(async () => {
  const platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  const styles = new TextEncoder().encode('{ "styles": [] }')
  // An empty list is enough: the panel waits only while its presets are null, so it goes on to the
  // text boxes without any font to load.
  await platform.files.write('packages/gui_editor/assets/text_overlay/styles.json', styles)
})

const session = {
  state: new ValueNotifier({ tool: { previews: false } }),
  shown: new ValueNotifier({ width: 400, height: 300 }),
  keepAtConfirm: vi.fn(),
  preview: vi.fn(),
} as unknown as EditSession

/** The layer over a picture, as the editor has it. */
function Stage() {
  // The elements are held in state and not in refs, so that attaching them renders again and the
  // context passes on the real nodes instead of null.
  const [overlay, setOverlay] = useState<HTMLElement | null>(null)
  const [stage, setStage] = useState<HTMLElement | null>(null)
  return (
    <StageContext value={{ overlay, stage, setOwnHistory: () => {} } as unknown as EditingStage}>
      <div ref={setStage} data-testid="stage" style={{ position: 'relative', blockSize: 400, inlineSize: 400 }}>
        <div ref={setOverlay} style={{ position: 'absolute', inset: 50, containerType: 'size' }} />
      </div>
      <SessionContext value={session}>
        <Panel />
      </SessionContext>
    </StageContext>
  )
}

it('adds further texts, and lets go of one when the picture beside it is touched', async () => {
  await render(<Stage />)
  const field = page.getByRole('textbox')
  await field.fill('first')
  await page.getByRole('button', { name: 'Add' }).click()
  await field.fill('second')
  await expect.element(page.getByRole('group', { name: 'first' })).toBeInTheDocument()
  await expect.element(page.getByRole('group', { name: 'second' })).toHaveAttribute('data-selected')
  // The overlay is inset by 50 on each side, so a click at 5, 5 hits the stage but misses the
  // overlay.
  await page.getByTestId('stage').click({ position: { x: 5, y: 5 } })
  await expect.element(page.getByRole('group', { name: 'second' })).not.toHaveAttribute('data-selected')
})
