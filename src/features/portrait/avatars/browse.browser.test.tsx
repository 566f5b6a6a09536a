/*
 * Renders the avatar browse layout in a real browser and checks that a click on a style in each of
 * two sections reports that style. The layout text is fetched from the served assets and joined
 * with content built from a small model, so layout, data and slots are tested together. Card taps
 * are collected as item keys and compared with the keys of the model.
 */
import { expect, it } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { avatarContentMap, buildAvatarBrowseModel } from '@/catalogue/browseModel'
import { catalogueParts } from '@/catalogue/surface'
import { itemKey, parseContentFile } from '@/content/catalogue'
import type { Engine } from '@/engine/engine'
import { attachBanners } from '@/features/portrait/avatars/avatarContent'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { RemoteLayoutView } from '@/remote_ui/view/RemoteLayoutView'

it('starts a style of every row, also of the one that the tour marks', async () => {
  await page.viewport(390, 844)
  setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine))
  // The name serves both as file name and as English title, and the title is what the test later
  // finds the button by.
  const style = (name: string) => ({ data: { [`${name}.png`]: { name: { en: name } } } })
  const file = { lists: { any: { root: 'assets/x/', sections: { a: style('Pirate'), b: style('Painter') } } } }
  const model = buildAvatarBrowseModel(parseContentFile(file, 'any').sections)
  const started: string[] = []
  const parts = catalogueParts({
    label: 'test',
    model,
    // Records the same kind of key that `model.refs` uses, so both lists can be compared directly.
    onCard: (item, section) => started.push(itemKey(section, item)),
    onSeeAll: () => {},
  })
  await render(
    <RemoteLayoutView
      layouts={[await (await fetch('/assets/rfw/avatars_browse.rfwtxt')).text()]}
      data={{
        page: { topInset: 0, bottomInset: 0, ovalColor: 0, seeAll: 'See all' },
        content: attachBanners(avatarContentMap(model), []),
      }}
      slots={{
        ...parts.slots,
        // These stand after the spread, so they win over slots of the same name from
        // `catalogueParts`.
        hero: () => null,
        filters: () => null,
        showcase: () => <span style={{ display: 'block', blockSize: '100%' }} />,
      }}
      onEvent={() => {}}
      fallback="nothing can be drawn"
    />,
  )
  // Clicks follow the order of the sections, because the comparison below also checks order.
  for (const name of ['Pirate', 'Painter']) await page.getByRole('button', { name }).click()
  expect(started).toEqual([...model.refs.keys()])
})
