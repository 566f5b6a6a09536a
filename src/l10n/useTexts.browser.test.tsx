/*
 * Renders two components that read their texts separately and checks that a language change
 * reaches both in one update.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { changeLanguage, loadLanguage } from './languages'
import { useTexts } from './useTexts'

const Ok = () => <p>{useTexts('common').ok}</p>
const Photos = () => <p>{useTexts('common').photoCount({ count: 3 })}</p>

test('every visible text follows a change of language in the same frame', async () => {
  const { container } = await render(
    <>
      <Ok />
      <Photos />
    </>,
  )
  expect(container.textContent).toBe('OK3 photos')
  await loadLanguage('ko')
  // Collects each state of the text that the observer is told of. Had the components been updated
  // apart, a mixture such as "확인3 photos" could appear as an additional entry.
  const seen = new Set<string | null>()
  const watch = new MutationObserver(() => seen.add(container.textContent))
  watch.observe(container, { subtree: true, characterData: true, childList: true })
  await changeLanguage('ko')
  // Gives the components a frame to draw again before the collected states are read.
  await new Promise(requestAnimationFrame)
  expect([...seen]).toEqual(['확인3장'])
})
