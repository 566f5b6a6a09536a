/*
 * Runs the template sections in a real browser with fetched layout files, and follows one path:
 * all sections, then one alone, then another. The two sections are built afresh before each test,
 * the second with 30 cards so that there is something to scroll.
 */
import { useState } from 'react'
import { beforeEach, expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { OpenCard } from '@/catalogue/CardGrid'
import { TemplateSections } from '@/catalogue/TemplateSections'
import { type ContentSection, parseContentSections } from '@/content/catalogue'
import { appWithFiles } from '@/remote_ui/testing'

const files = ['chips.json', ...['genres', 'sections', 'templates', 'filters'].map((name) => `chips_${name}.rfwtxt`)]
let sections: readonly ContentSection[]
beforeEach(async () => {
  await page.viewport(1280, 600)
  // Gives a pair of path and text, so that Object.fromEntries can make one object of files by
  // path.
  const load = async (name: string) =>
    [`assets/rfw/${name}`, await (await fetch(`/assets/rfw/${name}`)).text()] as const
  appWithFiles(Object.fromEntries(await Promise.all(files.map(load))))
  // "Snow" becomes { 'Snow.png': { name: 'Snow' } }, and the test finds the card by that name.
  const named = (...names: string[]) => Object.fromEntries(names.map((name) => [`${name}.png`, { name }]))
  sections = parseContentSections('a/config.json', {
    winter: { metadata: { title: 'Winter' }, data: named('Snow', 'Frost') },
    summer: { metadata: { title: 'Summer' }, data: named(...Array.from({ length: 30 }, (_, day) => `Day ${day}`)) },
  }).sections
})

function Panel({ onCard }: { onCard: OpenCard }) {
  const [selected, select] = useState(-1)
  return (
    <div style={{ inlineSize: 400, blockSize: 600, overflowY: 'auto' }}>
      <TemplateSections sections={sections} selected={selected} onSelect={select} onCard={onCard} />
    </div>
  )
}

it('shows all sections or one of them, and moves a tapped card to the middle', async () => {
  const onCard = vi.fn()
  await render(<Panel onCard={onCard} />)
  await page.getByRole('button', { name: 'Frost' }).click()
  expect(onCard).toHaveBeenLastCalledWith(sections[0]!.mediaItems[1], sections[0])

  // nth counts from 0, so this is the button of the second section, summer.
  await page.getByRole('button', { name: 'See all' }).nth(1).click()
  await expect.element(page.getByRole('button', { name: 'Frost' })).not.toBeInTheDocument()
  // Names match by part. Among Day 0 to Day 29 only one contains "Day 16", while "Day 1" would fit
  // eleven.
  const card = page.getByRole('button', { name: 'Day 16' })
  await card.click()
  expect(onCard).toHaveBeenLastCalledWith(sections[1]!.mediaItems[16], sections[1])
  const middle = () => {
    const { top, bottom } = card.element().getBoundingClientRect()
    return (top + bottom) / 2
  }
  // 300 is half of the panel's 600 pixels. The card moves over time, so its place is asked for
  // again until it is less than 20 off.
  await expect.poll(() => Math.abs(middle() - 300)).toBeLessThan(20)

  await page.getByRole('button', { name: 'Winter' }).click()
  await expect.element(page.getByRole('button', { name: 'Frost' })).toBeInTheDocument()
})
