/*
 * Opens panels from a row of buttons by keys and checks where the focus lands. Each button swaps
 * the panel through its key, so one panel unmounts as the next mounts, and closing one leaves only
 * the buttons.
 */
import { useRef, useState } from 'react'
import { expect, it } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { useOpenedFocus } from '@/gui_widgets/useOpenedFocus'

function Panel({ name, onClose }: { name: string; onClose: () => void }) {
  const panel = useRef<HTMLElement>(null)
  useOpenedFocus(panel, name)
  return (
    <section ref={panel} tabIndex={-1} aria-label={name}>
      <button type="button" onClick={onClose}>
        Close
      </button>
    </section>
  )
}

function Tools() {
  const [open, setOpen] = useState<string | null>(null)
  return (
    <>
      {['Light', 'Colour'].map((name) => (
        <button key={name} type="button" onClick={() => setOpen(name)}>
          {name}
        </button>
      ))}
      {open && <Panel key={open} name={open} onClose={() => setOpen(null)} />}
    </>
  )
}

it('begins in the panel that was opened by keys, also in place of another one, and goes back to its button', async () => {
  await render(<Tools />)
  const press = async (name: string) => {
    ;(page.getByRole('button', { name }).element() as HTMLElement).focus()
    // The hook acts only when the opener matches :focus-visible, hence a real key press and not a
    // click.
    await userEvent.keyboard('{Enter}')
  }
  const isIn = (role: 'region' | 'button', name: string) => expect.element(page.getByRole(role, { name })).toHaveFocus()
  await press('Light')
  await isIn('region', 'Light')
  await press('Colour')
  // What the first panel does at its end comes a moment later.
  await new Promise((resolve) => setTimeout(resolve, 50))
  await isIn('region', 'Colour')
  // The pressed button vanishes with its panel and the focus is lost, so the hook returns it to
  // the opener.
  await press('Close')
  await isIn('button', 'Colour')
})
