/*
 * Shows the hook's answer as a component's text while the test settles each load by hand.
 * Resolvers are kept in the order the loads began: 0 for id 1, 1 for id 2, 2 for id 2 loaded anew.
 */
import { expect, it } from 'vitest'
import { render } from 'vitest-browser-react'
import { useLoaded } from '@/gui_widgets/useLoaded'

const answers: ((value: string) => void)[] = []
const load = () => new Promise<string>((resolve) => answers.push(resolve))
const Name = ({ id, changes = 0 }: { id: number; changes?: number }) =>
  useLoaded(load, [id], { again: changes }) ?? 'nothing'

it('never shows what belongs to something else, and keeps the old answer while it loads the same thing anew', async () => {
  const { container, rerender } = await render(<Name id={1} />)
  const shown = expect.poll(() => container.textContent)

  await rerender(<Name id={2} />)
  answers[1]!('second')
  await shown.toBe('second')
  answers[0]!('first, too late')
  await rerender(<Name id={2} changes={1} />)
  expect(container.textContent).toBe('second')
  answers[2]!('second, changed')
  await expect.poll(() => container.textContent).toBe('second, changed')
  // Read without polling: the held value carries deps [2], which no longer match [3].
  await rerender(<Name id={3} changes={1} />)
  expect(container.textContent).toBe('nothing')
})
