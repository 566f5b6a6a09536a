/*
 * Renders TemplateSections in a browser and checks what its taps report, first in the overview and
 * then with one section chosen. The parsed catalogue has a section without templates in the
 * middle, so that places among all sections and among the shown ones differ.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { type ContentSection, parseContentSections } from '@/content/catalogue'
import { TemplateSections } from '@/home/catalogue/TemplateSections'
import { appWithFiles } from '@/remote_ui/testing'

let sections: readonly ContentSection[]
beforeEach(() => {
  appWithFiles({})
  const named = (name: string) => ({ [`${name}.png`]: { name } })
  sections = parseContentSections('a/config.json', {
    hero: { data: named('Crown') },
    winter: { title: 'Winter', data: { ...named('Snow'), ...named('Frost') } },
    empty: { title: 'Empty', data: {} },
    summer: { title: 'Summer', data: named('Beach') },
  }).sections
})

it('shows all sections, or one of them below the names of those that have templates', async () => {
  const [onItemTap, onSelect] = [vi.fn(), vi.fn()]
  const view = (selected: number) => (
    <TemplateSections sections={sections} selectedIndex={selected} onSelect={onSelect} onItemTap={onItemTap} />
  )
  const { rerender } = await render(view(-1))
  await page.getByRole('button', { name: 'Beach' }).click()
  expect(onItemTap).toHaveBeenLastCalledWith(sections[3]!.mediaItems[0])

  // hero, winter and summer remain, so 1 is winter.
  await rerender(view(1))
  await page.getByRole('button', { name: 'Frost' }).click()
  expect(onItemTap).toHaveBeenLastCalledWith(sections[1]!.mediaItems[1])
  // Neither another section's card nor a chip for the empty section may be there.
  expect(page.getByRole('button', { name: /Beach|Empty/ }).elements()).toEqual([])
  await page.getByRole('button', { name: 'Summer' }).click()
  // Summer is fourth in the file but third among those shown, hence 2.
  expect(onSelect).toHaveBeenCalledWith(2)
})
