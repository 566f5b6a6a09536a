/*
 * Checks the path from loosely typed widget arguments to what the browser gets: readers pick a
 * value of the right kind out of a map, and helpers turn such values into CSS, countdown texts or
 * elements. Most cases are pure calls with fixed results, so the expected strings fix the output
 * format exactly. The gallery tests tie three things together: the widget library, its written
 * samples and the layout checker. Two tests replace globals, the console's warning and the
 * document.
 */
import { createElement, type ReactElement } from 'react'
import { describe, expect, it, test, vi } from 'vitest'
import { arrowPlaces, wideFraction } from '@/generate/ResultCarousel'
import { checkLayout } from '@/remote_ui/view/checkLayout'
import { appWidgetLibrary } from '@/remote_ui/widgets/appWidgetLibrary'
import {
  alignment,
  children,
  color,
  eventOf,
  insets,
  integer,
  number,
  text,
  truth,
} from '@/remote_ui/widgets/arguments'
import { layoutOf, widgetSamples } from '@/remote_ui/widgets/gallery'
import { gradientCss } from '@/remote_ui/widgets/gradient'
import { widgetLibraries } from '@/remote_ui/widgets/libraries'
import { textLook } from '@/remote_ui/widgets/textLook'
import { type ArgumentValue, LayoutEvent, Real } from '@/remote_ui/widgets/types'
import { footerMeasures } from '@/remote_ui/widgets/views/ContentFooter'
import { widthShare } from '@/remote_ui/widgets/views/lists'
import { countdownText, splitByMarks } from '@/remote_ui/widgets/views/texts'

describe('reading arguments', () => {
  const all = { whole: 8, real: new Real(8), fraction: 0.5, word: 'x', yes: true }

  // A number's kind counts, not just its value: integer() takes 8 but neither Real(8) nor 0.5,
  // while number() takes all three and unwraps the Real to a plain 8.
  it('keeps integers and reals apart where it matters', () => {
    expect(Object.keys(all).map((name) => integer()(all, name))).toEqual([
      8,
      undefined,
      undefined,
      undefined,
      undefined,
    ])
    expect(Object.keys(all).map((name) => number()(all, name))).toEqual([8, 8, 0.5, undefined, undefined])
  })

  // A null counts as absent, so integer(5) answers 5 for it; a wrong kind, such as 8 read as text,
  // gives the default as well.
  it('takes the default for what is absent or of another kind', () => {
    expect([text('-')(all, 'whole'), truth(false)(all, 'gone'), integer(5)({ a: null }, 'a')]).toEqual(['-', false, 5])
  })

  // Numbers carry alpha in their highest byte, while CSS wants it last: 0x80000000 becomes
  // #00000080, and a full alpha of ff is left out. Strings are read as names with a leading $, so
  // '#ff0000' falls back to the default just as an unknown name does.
  it.each([
    ['$surfaceContainerHighest', 'var(--surface-container-highest)'],
    [0xffff0000, '#ff0000'],
    [0x80000000, '#00000080'],
    ['$nothing', 'none'],
    ['#ff0000', 'none'],
  ])('reads the colour %s', (given, css) => {
    expect(color('none')({ given }, 'given')).toBe(css)
  })

  // The list begins with the inline start, then the top. With 16 and 4 the end repeats the 16 and
  // the bottom the 4; a lone 8 serves all four sides. Plain integers give undefined instead of
  // being converted.
  it('repeats missing insets, and takes only reals', () => {
    const read = (...list: ArgumentValue[]) => insets({ list }, 'list')
    expect(read(new Real(8))).toEqual({ paddingBlock: '8px 8px', paddingInline: '8px 8px' })
    expect(read(new Real(16), new Real(4))).toEqual({ paddingBlock: '4px 4px', paddingInline: '16px 16px' })
    expect(read(16, 4)).toBeUndefined()
    expect(alignment()({ at: { start: new Real(-1), y: new Real(1) } }, 'at')).toEqual({ x: -1, y: 1, fromStart: true })
    expect(alignment()({ at: { x: 1, y: 1 } }, 'at')).toBeUndefined()
  })

  it('shows an error in place of a child that is none, and keeps the others', () => {
    // Keeps warnings about the bad child out of the test output.
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    const [first, second] = children({ children: [createElement('b', { key: 'b' }), 'text'] }, 'children')
    // The real child keeps its host type 'b'. The text is replaced by an element whose type is a
    // component, hence a function, so the list keeps its length and order.
    expect([first?.type, typeof second?.type]).toEqual(['b', 'function'])
  })

  it('runs the events of one handler in order, with the value as payload', () => {
    const seen: unknown[] = []
    const events = ['first', 'second'].map((name) => new LayoutEvent((payload) => seen.push([name, payload])))
    // eventOf takes the function that shapes the payload and gives back a reader; the reader
    // yields one callback for the whole list of events, or undefined if the argument holds no
    // event.
    const handler = eventOf((value: number) => ({ value }))
    handler({ onRate: events }, 'onRate')?.(4)
    expect(seen).toEqual([
      ['first', { value: 4 }],
      ['second', { value: 4 }],
    ])
    expect(handler({ onRate: 'no event' }, 'onRate')).toBeUndefined()
  })
})

describe('text looks', () => {
  // Weights end up as hundreds between 100 and 900: 99 is raised to 100, 250 goes down to 200 and
  // 1200 is capped at 900. A Real is not taken at all.
  it.each([
    [600, 600],
    [99, 100],
    [250, 200],
    [1200, 900],
    [new Real(600), undefined],
  ])('snaps the weight %o to %o', (weight, expected) => {
    expect(textLook({ weight }, '').style.fontWeight).toBe(expected)
  })

  // One map or a list of maps will do. Whatever a map leaves out becomes a zero length or black,
  // but an empty map casts nothing, so that no invisible shadow is written.
  it('casts one shadow for each map that names something', () => {
    const shadowOf = (shadow: ArgumentValue) => textLook({ shadow }, '').style.textShadow
    expect(shadowOf({ blur: 4 })).toBe('0px 0px 4px #000')
    expect(shadowOf([{ dx: 1 }, { color: 0xffffffff }])).toBe('1px 0px 0px #000, 0px 0px 0px #ffffff')
    expect([shadowOf([]), shadowOf({})]).toEqual([undefined, undefined])
  })
})

// Without colours or ends, the gradient runs from black to white, left to right. Positions go from
// -1 to 1, so a line from y -1 to y 0 covers the upper half and its last colour stands at 50%. An
// unknown type gives undefined.
test.each([
  [{ type: 'linear' }, 'linear-gradient(to right, #000000 0%, #ffffff 100%)'],
  [{ type: 'radial', radius: 1, colors: [0xffff0000] }, 'radial-gradient(circle at 50% 50%, #ff0000 0cqmin)'],
  [
    { type: 'linear', begin: { x: new Real(0), y: new Real(-1) }, end: { x: new Real(0), y: new Real(0) } },
    'linear-gradient(to bottom, #000000 0%, #ffffff 50%)',
  ],
  [{ type: 'spiral' }, undefined],
])('the gradient %o', (map, css) => {
  expect(gradientCss(map)).toBe(css)
})

// `start` follows the reading direction and `x` does not: with dir set to rtl, a start of -1 lies
// at 100%, while an x of -1 stays at 0%.
test('a glow that stands where lines begin stands on the right in Arabic', () => {
  vi.stubGlobal('document', { documentElement: { dir: 'rtl' } })
  const glow = (center: ArgumentValue) => gradientCss({ type: 'radial', center })
  expect(glow({ start: new Real(-1), y: new Real(0) })).toContain('circle at 100% 50%')
  expect(glow({ x: new Real(-1), y: new Real(0) })).toContain('circle at 0% 50%')
  vi.unstubAllGlobals()
})

// The largest unit shown takes in all that lies above it, so 130 minutes in 'ms' read 130:00.
// Rounding up makes 400 ms a full second, so zero is not shown before the time is over. The digits
// follow the language.
test('a countdown rounds up, and its first part has no upper end', () => {
  const none = { days: '', hours: '', minutes: '', seconds: '' }
  const letters = { days: 'd', hours: 'h', minutes: 'm', seconds: 's' }
  const minute = 60_000
  expect(countdownText(90 * minute, 'hms', none, ':', 'en')).toBe('01:30:00')
  expect(countdownText(130 * minute, 'ms', none, ':', 'en')).toBe('130:00')
  expect(countdownText(26 * 60 * minute + 5000, 'dhms', letters, ' ', 'en')).toBe('1d 02h 00m 05s')
  expect(countdownText(400, 'hms', none, ':', 'en')).toBe('00:00:01')
  expect(countdownText(minute, 'ms', none, ':', 'ar-EG')).toBe('٠١:٠٠')
})

// In 'xaby b' the token 'ab' starts at 1 and 'b' at 2, so 'ab' wins although 'b' is listed first.
// The empty token must not match, as it would fit everywhere.
test('marks cut a text at the earliest token, then by their order', () => {
  const mark = (token: string) => ({ token, style: undefined, icon: null })
  const marks = ['', 'b', 'ab'].map(mark)
  expect(splitByMarks('xaby b', marks)).toEqual(['x', marks[2], 'y ', marks[1]])
})

test('margins, arrows and the footer follow the width of the screen', () => {
  // The share grows linearly between the two bounds and is held within 0 and 1: (600 - 400) / (800
  // - 400) is 0.5. Equal bounds make it a step, with the bound itself already counting as 1.
  expect([360, 600, 1000].map((width) => widthShare(width, 400, 800))).toEqual([0, 0.5, 1])
  expect([599, 600].map((width) => widthShare(width, 600, 600))).toEqual([0, 1])
  expect([wideFraction(1000, 60), wideFraction(600, 60), wideFraction(520, 60)]).toEqual([0.58, 0.9, 0.9])
  expect(arrowPlaces(1000, 60).previous).toBeCloseTo(77)
  const spaces = { leftPadding: 250, columnSpacing: 56 }
  expect(footerMeasures(390, spaces).wide).toBe(false)
  expect(footerMeasures(1440, spaces)).toMatchObject({ wide: true, side: 250, gap: 56, rowWidth: 690, afterLogo: 100 })
})

describe('the gallery', () => {
  const offer = { libraries: widgetLibraries, slots: ['sample'], data: {} }

  // Each sample must pass the layout check and call the widget it is named after, so a sample
  // filed under the wrong name fails.
  it.each(widgetSamples.map((sample) => [sample.name, sample] as const))('places %s rightly', (name, sample) => {
    expect(checkLayout(layoutOf(sample.text), offer)).not.toHaveProperty('fault')
    expect(sample.text).toContain(`${name}(`)
  })

  // A new widget needs a sample, and the fixed count has to be changed along with the library.
  it('shows every widget of the app', () => {
    const shown = new Set(widgetSamples.map(({ name }) => name))
    expect(Object.keys(appWidgetLibrary).filter((name) => !shown.has(name))).toEqual([])
    expect(Object.keys(appWidgetLibrary)).toHaveLength(60)
  })
})

// Arguments may all be missing, so build must not throw on an empty map. Nothing is rendered here;
// the name given to expect tells which widget failed.
test('a widget is built from no arguments at all', () => {
  for (const [name, widget] of Object.entries(appWidgetLibrary)) {
    const element: ReactElement = widget.build({})
    expect(typeof element.type, name).toBe('function')
  }
})
