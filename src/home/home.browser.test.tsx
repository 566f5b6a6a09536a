/*
 * Draws the home's widgets in a real browser and checks the resulting elements and styles. The
 * first two tests go through `drawn`, which sets up a fake platform, page builders, tools and
 * switches before it renders a layout text, since the widgets leave out what cannot be opened. The
 * last test renders `ShowcaseAnchor` directly and needs only the environment.
 */
import { expect, it } from 'vitest'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import { pageIds } from '@/app/routing/pageId'
import { registerPageBuilder } from '@/app/routing/pages'
import { remoteConfig } from '@/app/storage/remoteConfig'
import type { Engine } from '@/engine/engine'
import { photoMenu } from '@/gui_editor/tools/photoMenu'
import { photoTools } from '@/gui_editor/tools/photoTools'
import { registerIconLabels } from '@/gui_widgets/images/kitIconLabels'
import { palettes } from '@/gui_widgets/theme/palette'
import { homeWidgets } from '@/home/homeWidgets'
import { ShowcaseAnchor } from '@/home/showcaseAnchors'
import { homeSurfaceData } from '@/home/surfaceData'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { RemoteLayoutView } from '@/remote_ui/view/RemoteLayoutView'

async function drawn(layout: string) {
  const platform = fakePlatform()
  // Pieces that ask for a bundled file first, such as the collage card, would otherwise draw
  // nothing.
  platform.files.bundled = () => true
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  const nothing = async () => null
  // Registration is what makes a door lead somewhere. The builders may return null because no page
  // is opened here.
  for (const id of pageIds) registerPageBuilder(id, nothing)
  appRegistry().add({
    tools: photoTools,
    menus: { photo: photoMenu },
    editors: { photo: nothing },
    entrances: { autoEnhance: nothing },
  })
  registerIconLabels()
  remoteConfig().addDefaults({ is_facial: true })
  const surroundings = { palette: palettes.dark, locale: 'en', portrait: true }
  return render(
    <RemoteLayoutView
      layouts={[layout]}
      libraries={{ home: homeWidgets }}
      data={homeSurfaceData(surroundings, null)}
      onEvent={() => {}}
      fallback="nothing can be drawn"
    />,
  )
}

it('draws the home from its layout', async () => {
  const { container } = await drawn(await (await fetch('/assets/rfw/tm_home.rfwtxt')).text())
  const headings = [...container.querySelectorAll('h2')].map((heading) => heading.textContent)
  expect(headings).toEqual([
    'Quick Edit',
    'Auto Tools',
    'Eraser',
    'New & Featured',
    'Beauty',
    'AI Tools',
    'AI Create',
    'AI Photo',
  ])
})

it('lets a layout choose the groups and the look of the tools', async () => {
  // The 3 in `groups` is no text and drops out, which leaves the two named groups in the order
  // given. The initial group is the second of them, so the second tab is the selected one.
  const { container, getByRole } = await drawn(`import home widget root = HomeQuickEdit(
    groups: ["photoEdit", 3, "photoBeauty"], initialGroup: "photoBeauty", showTitle: false, tabPadding: [1, 2, 3],
  )`)
  expect(container.querySelector('h2')).toBeNull()
  const tabs = getByRole('tab').elements()
  expect(tabs.map((tab) => [tab.textContent, tab.getAttribute('aria-selected')])).toEqual([
    ['Edit', 'false'],
    ['Beauty', 'true'],
  ])
  // The layout gives left 1, top 2 and right 3. The missing bottom repeats the top, and CSS wants
  // top, right, bottom, left: 2, 3, 2, 1.
  expect(getComputedStyle(tabs[0]!).padding).toBe('2px 3px 2px 1px')
})

it('hands an anchor on when the one that carries it goes', async () => {
  setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine))
  const page = (both: boolean) => (
    <>
      {both && <ShowcaseAnchor anchor="edit">first</ShowcaseAnchor>}
      <ShowcaseAnchor anchor="edit">second</ShowcaseAnchor>
    </>
  )
  const { container, rerender } = await render(page(true))
  // Collects all elements with the anchor's id, so a second carrier at the same time would show up
  // as a second entry.
  const carriers = () => [...container.querySelectorAll('#editButton')].map((element) => element.textContent)
  expect(carriers()).toEqual(['first'])
  await rerender(page(false))
  // The second anchor was mounted all along without the id and takes it over when the first one
  // unmounts.
  expect(carriers()).toEqual(['second'])
})
