import {
  type ComponentType,
  type CSSProperties,
  cloneElement,
  createElement,
  isValidElement,
  type ReactElement,
} from 'react'
import { logWarning } from '@/app/logging/log'
import { cssColor } from '@/gui_widgets/theme/color'
import styles from '@/remote_ui/widgets/arguments.module.css'
import {
  type Arguments,
  type ArgumentValue,
  type EventPayload,
  LayoutEvent,
  type LayoutWidget,
  Real,
} from '@/remote_ui/widgets/types'

export type Value = ArgumentValue | null | undefined

/** Reads one property of a component from the arguments. Most look only at the argument that bears its name. */
export type Read<T> = (args: Arguments, name: string) => T

/** Declares a reader: without a default it may answer nothing. */
interface Reader<T> {
  (): Read<T | undefined>
  (fallback: T): Read<T>
}

const reader =
  <T,>(of: (value: Value) => T | undefined): Reader<T> =>
  (fallback?: T) =>
  (args: Arguments, name: string) =>
    (of(args[name]) ?? fallback) as T

// A value as one kind, or nothing.
export const textOf = (value: Value) => (typeof value === 'string' ? value : undefined)
export const integerOf = (value: Value) => (Number.isInteger(value) ? (value as number) : undefined)
export const numberOf = (value: Value) =>
  value instanceof Real ? value.value : typeof value === 'number' ? value : undefined
export const realOf = (value: Value) => (Number.isInteger(value) ? undefined : numberOf(value))
export const listOf = (value: Value): readonly Value[] => (Array.isArray(value) ? value : [])
export const mapOf = (value: Value): Arguments | undefined =>
  typeof value === 'object' &&
  value !== null &&
  !Array.isArray(value) &&
  !(value instanceof Real || value instanceof LayoutEvent) &&
  !isValidElement(value)
    ? (value as Arguments)
    : undefined

export const text = reader(textOf)
export const truth = reader((value) => (typeof value === 'boolean' ? value : undefined))
/** Counts, weights and milliseconds: a real number counts as absent. */
export const integer = reader(integerOf)
/** Sizes and shares: an integer will do as well. */
export const number = reader(numberOf)

/** The theme's colours that a layout may name after a "$". */
const colorNames = new Set([
  'primary',
  'onPrimary',
  'onPrimaryContainer',
  'onPrimaryFixed',
  'secondary',
  'onSecondary',
  'tertiary',
  'tertiaryFixed',
  'surface',
  'onSurface',
  'surfaceContainerLow',
  'surfaceContainerHighest',
  'shadow',
  'error',
])
const themeColor = (name: string): string | undefined =>
  colorNames.has(name) ? `var(--${name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)})` : undefined

function colorOf(value: Value): string | undefined {
  if (typeof value === 'string') return value.startsWith('$') ? themeColor(value.slice(1)) : undefined
  const bits = integerOf(value)
  return bits === undefined ? undefined : cssColor(bits)
}

/** A colour in its CSS form: an integer 0xAARRGGBB, or "$" and the name of a theme colour. */
export const color = reader(colorOf)

export type Insets = Pick<CSSProperties, 'paddingBlock' | 'paddingInline'>

/** [start, top, end, bottom] in reals; missing ones repeat the ones before. Start is where reading starts. */
export const insets: Read<Insets | undefined> = (args, name) => {
  const [start, top, end, bottom] = listOf(args[name]).map(realOf)
  if (start === undefined) return undefined
  return {
    paddingBlock: `${top ?? start}px ${bottom ?? top ?? start}px`,
    paddingInline: `${start}px ${end ?? start}px`,
  }
}

/** A place in a box from -1 (left, top) to 1 (right, bottom). `start` counts from where reading starts. */
export interface Alignment {
  x: number
  y: number
  fromStart: boolean
}

export const alignmentOf = (value: Value): Alignment | undefined => {
  const map = mapOf(value)
  const [x, start, y] = [realOf(map?.x), realOf(map?.start), realOf(map?.y)]
  if (y === undefined || (x === undefined && start === undefined)) return undefined
  return { x: (start ?? x) as number, y, fromStart: start !== undefined }
}
export const alignment = reader(alignmentOf)

export const oneOf =
  <const T extends string>(names: readonly T[], fallback: NoInfer<T>): Read<T> =>
  (args, name) =>
    names.find((one) => one === args[name]) ?? fallback

export const optionalOneOf =
  <const T extends string>(names: readonly T[]): Read<T | undefined> =>
  (args, name) =>
    names.find((one) => one === args[name])

const alignNames = ['center', 'left', 'right', 'justify'] as const
export const textAlign: Read<CSSProperties['textAlign']> = (args, name) =>
  alignNames.find((one) => one === args[name]) ?? ('var(--line-start)' as 'start')

/** How a picture fills its box; anything unknown covers it. */
const objectFits: Readonly<Record<string, string>> = {
  contain: 'contain',
  fill: 'fill',
  none: 'none',
  scaleDown: 'scale-down',
  fitWidth: 'fitWidth',
  fitHeight: 'fitHeight',
}
export type MediaFit = 'cover' | 'contain' | 'fill' | 'none' | 'scale-down' | 'fitWidth' | 'fitHeight'
export const mediaFit =
  (fallback: MediaFit = 'cover'): Read<MediaFit> =>
  (args, name) => {
    const given = textOf(args[name])
    if (given === undefined) return fallback
    return (objectFits[given] as MediaFit | undefined) ?? 'cover'
  }

type Schema = Readonly<Record<string, Read<unknown>>>
export type PropsOf<S extends Schema> = { [K in keyof S]: ReturnType<S[K]> }

function readAll<S extends Schema>(schema: S, args: Arguments): PropsOf<S> {
  return Object.fromEntries(Object.entries(schema).map(([name, read]) => [name, read(args, name)])) as PropsOf<S>
}

/** A map with arguments of its own, or nothing. */
export const map =
  <S extends Schema>(schema: S): Read<PropsOf<S> | undefined> =>
  (args, name) => {
    const own = mapOf(args[name])
    return own && readAll(schema, own)
  }

/** A list of maps; an entry that is none reads as an empty one. */
export const maps =
  <S extends Schema>(schema: S): Read<PropsOf<S>[]> =>
  (args, name) =>
    listOf(args[name]).map((item) => readAll(schema, mapOf(item) ?? {}))

/** A list whose entries are read one by one, with a stand-in for those of another kind. */
const items =
  <T,>(of: (value: Value) => T | undefined, instead: T): Read<T[]> =>
  (args, name) =>
    listOf(args[name]).map((item) => of(item) ?? instead)
export const texts = items(textOf, '')
export const integers = items(integerOf, -1)
export const colors = items(colorOf, 'transparent')

// Children

function Misplaced({ name }: { name: string }) {
  return (
    <span className={styles.misplaced} role="alert">
      {name}
    </span>
  )
}

const childOf = (value: Value, name: string): ReactElement => {
  if (isValidElement(value)) return value
  logWarning(`The layout places no widget at "${name}"`)
  return <Misplaced name={name} />
}

export const child: Read<ReactElement | undefined> = (args, name) =>
  isValidElement(args[name]) ? (args[name] as ReactElement) : undefined
/** Something that is no widget shows an error in its place; the rest of the layout still stands. */
export const requiredChild: Read<ReactElement> = (args, name) => childOf(args[name], name)
export const children: Read<ReactElement[]> = (args, name) => {
  const given = args[name]
  if (given === undefined || given === null) return []
  if (!Array.isArray(given)) return [<Misplaced key="misplaced" name={name} />]
  return given.flatMap((item: Value, index) => {
    // Such as a choice that has nothing for this case.
    if (item === undefined || item === null) return []
    const element = childOf(item, `${name}.${index}`)
    return element.key === null ? cloneElement(element, { key: index }) : element
  })
}

// Events

function handlerOf(value: Value): ((payload: EventPayload) => void) | undefined {
  const events = (Array.isArray(value) ? value : [value]).filter((one) => one instanceof LayoutEvent)
  if (events.length === 0) return undefined
  return (payload) => {
    for (const event of events) event.run(payload)
  }
}

/** A callback, or nothing where the layout names no event: the widget then shows itself as not tappable. */
export const event: Read<(() => void) | undefined> = (args, name) => {
  const run = handlerOf(args[name])
  return run && (() => run({}))
}

/** A callback whose values become the payload of the event. */
export const eventOf =
  <V extends unknown[]>(payload: (...values: V) => EventPayload): Read<((...values: V) => void) | undefined> =>
  (args, name) => {
    const run = handlerOf(args[name])
    return run && ((...values) => run(payload(...values)))
  }

/** One handler for each entry of a list. */
export const events: Read<((() => void) | undefined)[]> = (args, name) =>
  listOf(args[name]).map((item) => {
    const run = handlerOf(item)
    return run && (() => run({}))
  })

// Widgets

type SchemaOf<P> = { readonly [K in keyof P]: Read<P[K]> }

/**
 * Declares a widget: the component that draws it, and how each of its properties is read. A change of what `key` reads
 * gives the widget a fresh state.
 */
export function widget<P extends object>(
  view: ComponentType<P>,
  schema: SchemaOf<P>,
  key?: (args: Arguments) => string | number | undefined,
): LayoutWidget {
  const entries = Object.entries(schema) as [string, Read<unknown>][]
  return {
    build(args) {
      const props = Object.fromEntries(entries.map(([name, read]) => [name, read(args, name)])) as P
      return createElement(view, { ...props, key: key?.(args) })
    },
  }
}
