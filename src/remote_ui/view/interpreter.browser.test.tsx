/*
 * Runs small layout texts through the real parser and interpreter with a tiny widget library, and
 * checks the resulting buttons, the events sent and which labels were drawn again. `show` mounts a
 * layout and returns the handles that the tests use; `drawn` is shared by all of them, so a test
 * empties it before the step that it measures.
 */
import { createElement, type ReactElement } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, it } from 'vitest'
import { parseLibrary } from '@/remote_ui/format/parse'
import { LayoutRuntime, LayoutWidgetView } from '@/remote_ui/view/interpreter'
import type { Values } from '@/remote_ui/view/liveValues'
import { type Arguments, LayoutEvent, Real, type WidgetLibrary } from '@/remote_ui/widgets/types'

/** The texts of the labels in the order in which they were drawn. */
const drawn: string[] = []
/**
 * A plain 8 is 'integer' and a `Real` of 8 is 'real'; a label without a size also counts as
 * 'real'.
 */
const kindOf = (value: unknown) => (value instanceof Real || !Number.isInteger(value) ? 'real' : 'integer')

function Label({ args }: { args: Arguments }) {
  const text = String(args.text ?? '-')
  drawn.push(text)
  return (
    <button
      type="button"
      data-kind={kindOf(args.size)}
      onClick={() => args.onTap instanceof LayoutEvent && args.onTap.run({ value: 7 })}
    >
      {text}
    </button>
  )
}
const library: Record<string, WidgetLibrary[string]> = {
  Label: { build: (args) => createElement(Label, { args }) },
  List: { build: ({ children }) => createElement('div', null, ...((children ?? []) as ReactElement[])) },
}

// Pairs two lists by index, so a missing entry that closed the gap would move a tap to another
// card.
library.Cards = {
  build: ({ names, taps }) =>
    createElement(
      'div',
      null,
      ...(names as string[]).map((text, index) =>
        createElement(Label, { key: text, args: { text, onTap: (taps as Arguments[string][])[index] } }),
      ),
    ),
}

const cleanups: (() => void)[] = []
afterEach(() => {
  for (const clean of cleanups.splice(0)) clean()
})

/**
 * Drawing and tapping go through `flushSync`, so the page is up to date when they return. Errors
 * thrown while drawing are collected in `errors` instead of being thrown at the caller.
 */
function show(text: string, data: Values = {}) {
  const events: [string, Values][] = []
  const layout = parseLibrary(`import app ${text}`)
  const runtime = new LayoutRuntime(layout, { app: library }, data, (name, args) => events.push([name, args]))
  const host = document.body.appendChild(document.createElement('div'))
  const errors: unknown[] = []
  const root = createRoot(host, { onUncaughtError: (error) => errors.push(error) })
  flushSync(() => root.render(<LayoutWidgetView runtime={runtime} name="root" />))
  cleanups.push(() => {
    flushSync(() => root.unmount())
    host.remove()
  })
  const labels = () => [...host.querySelectorAll('button')].map((one) => one.textContent)
  const tap = (index: number) => flushSync(() => host.querySelectorAll('button')[index]!.click())
  return { errors, events, runtime, host, labels, tap }
}

/**
 * Covers the ways in which an entry depends on data: a plain value, a loop by count, a loop over
 * one thing that may be absent, and a switch without a default, which leaves a hole when no case
 * matches.
 */
const chips = `
  widget root = List(children: [
    Label(text: data.title),
    for chip in data.page.chips: Chip(chip: chip, onTap: event "chip" { index: chip.index, value: 1 }),
    for photo in [data.page.photo]: Label(text: photo),
    switch data.page.mode { "full": Label(text: "full") },
  ])
  widget Chip = Label(text: args.chip.label, onTap: args.onTap)
`
const chip = (index: number, label: string) => ({ index, label })

it('draws again only what reads a changed value', () => {
  const page = { chips: [chip(0, 'a'), chip(1, 'b')], mode: 'small' }
  const { runtime, labels, events, tap } = show(chips, { title: 'T', page })
  expect(labels()).toEqual(['T', 'a', 'b'])

  drawn.length = 0
  // Only the label that reads `page.chips.1.label` sees a difference; the list itself reads the
  // count, which stays 2.
  flushSync(() => runtime.data.merge({ page: { ...page, chips: [chip(0, 'a'), chip(1, 'B')] } }))
  expect(drawn).toEqual(['B'])

  drawn.length = 0
  // Now the count, the photo and the mode differ, so the list is built again. The old chips keep
  // their loop scopes and are not drawn again.
  flushSync(() =>
    runtime.data.merge({ page: { chips: [chip(0, 'a'), chip(1, 'B'), chip(5, 'c')], mode: 'full', photo: 'p' } }),
  )
  expect(labels()).toEqual(['T', 'a', 'B', 'c', 'p', 'full'])
  expect(drawn).toEqual(['c', 'p', 'full'])

  // The fourth button is chip "c", whose own index is 5 though it stands third in its loop. The 7
  // from the tap replaces the 1 that the layout wrote.
  tap(3)
  expect(events).toEqual([['chip', { index: 5, value: 7 }]])
})

it('leaves an absent entry of a list in its place, so that every action stays with its own card', () => {
  const { events, tap } = show(
    `widget root = Cards(names: ["a", data.second, "c"], taps: [event "a", data.none, event "c"])`,
    { second: 'b' },
  )
  // The third card still sends "c", and the second, whose action is absent, sends nothing.
  tap(2)
  tap(1)
  expect(events).toEqual([['c', { value: 7 }]])
})

it('keeps a state for every placed widget', () => {
  const { labels, tap } = show(`
    widget root = List(children: [Switch(name: "a"), Switch(name: "b")])
    widget Switch { open: false } = Label(
      text: switch state.open { true: args.name, default: "shut" },
      onTap: set state.open = switch state.open { true: false, default: true },
    )
  `)
  // Each tap flips one switch: the first opens, then the second opens and the first shuts again,
  // without touching its neighbour.
  tap(0)
  expect(labels()).toEqual(['a', 'shut'])
  tap(1)
  tap(0)
  expect(labels()).toEqual(['shut', 'b'])
})

it('hands real and integer numbers on as they are written', () => {
  const { host } = show('widget root = List(children: [Label(size: 8), Label(size: 8.0), Label(size: data.top)])', {
    top: new Real(0),
  })
  expect([...host.querySelectorAll('button')].map((one) => one.dataset.kind)).toEqual(['integer', 'real', 'real'])
})

// The endless nesting ends at the interpreter's depth limit: the 101st declaration inside another
// throws, and the error lands in `errors`.
it('stops a widget that places itself', () => {
  expect(show('widget root = List(children: [root()])').errors.join()).toContain('places itself')
})
