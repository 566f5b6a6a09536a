/*
 * Runs the layout view in a real browser page and checks which layout shows, what reaches the
 * page, and what is reported. A helper mounts the view, records page texts and reports, and
 * returns a function that draws it again with new data. The page can be checked right after a
 * draw, but reports come later from effects and timers, so the tests poll for them.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, it } from 'vitest'
import { appWithFiles } from '@/remote_ui/testing'
import type { Values } from '@/remote_ui/view/liveValues'
import { type LayoutFailure, RemoteLayoutView, type RemoteLayoutViewProps } from '@/remote_ui/view/RemoteLayoutView'
import type { WidgetLibrary } from '@/remote_ui/widgets/types'

/**
 * Pastes its argument in as source, so a case can pass a quoted text, a data reference or even
 * further arguments.
 */
const text = (value: string) => `import app widget root = AppText(text: ${value})`
/**
 * Broken is a known widget, so its layout passes the checks and fails only when it is drawn.
 */
const libraries: Record<string, WidgetLibrary> = {
  home: {
    Broken: {
      build() {
        throw new TypeError('no')
      },
    },
  },
}
const broken = 'import home widget root = Broken()'

const cleanups: (() => void)[] = []
// `splice(0)` empties the list while handing it over, so no clean-up runs again after the next
// test.
afterEach(() => {
  for (const clean of cleanups.splice(0)) clean()
})

function show(layouts: string[], data: Values = {}, more: Partial<RemoteLayoutViewProps> = {}) {
  appWithFiles({})
  const host = document.body.appendChild(document.createElement('div'))
  /** Everything that was on the page at the end of a frame or between. */
  const seen = new Set<string>()
  // Observers are called after the running script, so this notes what the host holds then, not
  // each step within one synchronous render.
  const watch = new MutationObserver(() => seen.add(host.textContent))
  watch.observe(host, { subtree: true, childList: true, characterData: true })
  const reports: [number | null, string[]][] = []
  const onChosen = (index: number | null, failures: readonly LayoutFailure[]) =>
    reports.push([index, failures.map((one) => `${one.index} ${one.reason} ${one.detail}`)])
  // The error is expected and caught by the view's guard; the empty handler keeps React from
  // logging it.
  const root = createRoot(host, { onCaughtError: () => {} })
  const draw = (next: Values) => {
    const view = (
      <RemoteLayoutView
        {...{ layouts, libraries, onChosen, data: next, onEvent: () => {}, fallback: 'nothing' }}
        {...more}
      />
    )
    // Renders before returning, including the switch to another layout when one throws.
    flushSync(() => root.render(view))
  }
  cleanups.push(() => {
    root.unmount()
    host.remove()
  })
  draw(data)
  return { host, seen, reports, draw }
}

it('passes over every layout that cannot show, without anything of it on the page', async () => {
  // One layout for each way to fail: syntax, missing data, unknown widget, throwing while drawn.
  // The fifth, index 4, shows.
  const layouts = ['widget', text('data.user'), text('"x", size: AppTxt()'), broken, text('"fine"')]
  const { host, seen, reports } = show(layouts)
  expect(host.textContent).toBe('fine')
  const failures = ['0 parse ', '1 data data.user', '2 brick AppTxt', '3 render TypeError']
  await expect.poll(() => reports).toEqual([[4, failures]])
  expect([...seen]).toEqual(['fine'])
})

it('shows the fallback when nothing is left', async () => {
  const { host, reports } = show([broken])
  expect(host.textContent).toBe('nothing')
  await expect.poll(() => reports).toEqual([[null, ['0 render TypeError']]])
})

// Layout 0 needs `long.name`. While that exists, new data changes the text within the same element
// and brings no new report. Once `long` is null, layout 1 takes over, and layout 0 returns as soon
// as its data does, giving the reports 0, 1, 0.
it('takes new data in place, and another layout when the data no longer fits', async () => {
  const layouts = [text('data.long.name'), text('data.short')]
  const { host, draw, reports } = show(layouts, { long: { name: 'one' }, short: 'two' })
  const shown = () => reports.map(([index]) => index)
  await expect.poll(shown).toEqual([0])
  const element = host.firstElementChild
  draw({ long: { name: 'three' }, short: 'two' })
  expect(host.firstElementChild).toBe(element)
  expect(host.textContent).toBe('three')
  draw({ long: null, short: 'four' })
  expect(host.textContent).toBe('four')
  await expect.poll(shown).toEqual([0, 1])
  draw({ long: { name: 'five' }, short: 'four' })
  expect(host.textContent).toBe('five')
  await expect.poll(shown).toEqual([0, 1, 0])
})

// The page offers only "grid", so the layout asking for "other" fails its check, and the arguments
// reach the builder as plain values.
it('draws the slots that its page offers', async () => {
  const slot = (name: string) =>
    `import app widget root = AppSlot(name: "${name}", args: { count: 2, list: ["a", 1.5] })`
  const slots = { grid: (args: object) => JSON.stringify(args) }
  const { host, reports } = show([slot('other'), slot('grid')], {}, { slots })
  expect(host.textContent).toBe('{"count":2,"list":["a",1.5]}')
  await expect.poll(() => reports).toEqual([[1, ['0 brick other']]])
})
