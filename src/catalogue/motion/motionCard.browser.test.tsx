/*
 * Draws a card through the slot builder in a real browser and checks the tap order and the refusal
 * of unknown keys.
 */
import { expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { motionCardSlot } from '@/catalogue/motion/MotionVideoCard'
import { parseContentSections } from '@/content/catalogue'
import { CardVideoRegistry } from '@/gui_widgets/video/cardVideoRegistry'
import { appWithFiles } from '@/remote_ui/testing'

it('fills the places of a layout with cards that it knows, and stops what plays when one opens', async () => {
  appWithFiles({})
  // `animated` selects the plain picture button instead of the video card, so the click runs the
  // card's own stop-then-open handler.
  const data = { 'dance.mp4': { name: 'Dance', animated: true } }
  const [item] = parseContentSections('a/c.json', { all: { data } }).sections[0]!.mediaItems
  const open = vi.fn()
  const registry = new CardVideoRegistry()
  const stop = vi.spyOn(registry, 'stopActiveCardVideo')
  const slot = motionCardSlot('Motion home', new Map([['0_0', { item: item!, open }]]), registry)
  await render(slot({ key: '0_0' }))
  await page.getByRole('button', { name: 'Dance' }).click()
  // The order matters: a clip stopped after opening would play on beneath the new page.
  expect(stop).toHaveBeenCalledBefore(open)
  expect(() => slot({ key: '0_1' })).toThrow('was given no card key the page knows ("0_1")')
})
