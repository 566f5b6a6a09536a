import { createContext, type ReactElement, type ReactNode } from 'react'

/*
 * The seam between the interpreter of layouts and the widgets that they place.
 *
 * For each placed widget the interpreter resolves the arguments (data, state, loop items, enclosing declaration),
 * looks the name up in a `WidgetLibrary` and renders what `build` answers:
 *
 *     const widget = library[node.name]
 *     return widget.build(resolvedArguments)
 *
 * It adds no element of its own around the result: rows, columns and stacks lay out the elements of their children
 * directly. `build` is pure and cheap; it may run again at every change. Its element carries a key when an argument
 * such as "id" or "generation" asks for a fresh state.
 */

/**
 * A whole number that was written as a real one, such as 8.0. Every other number keeps its kind without help: one with
 * a fraction is real, a whole one is an integer. Host data follows the same rule, so `safeTop` goes in as a `Real`.
 */
export class Real {
  constructor(readonly value: number) {}
}

/** One event or state change of a layout, ready to run. The payload is laid over the event's own arguments. */
export class LayoutEvent {
  constructor(readonly run: (payload: EventPayload) => void) {}
}

export type EventPayload = Readonly<Record<string, unknown>>

/**
 * What an argument can hold once it is resolved. A placed widget is an element; inside a list it carries a `key`
 * (its position, or its own key). Several events for one handler are a list of `LayoutEvent`s.
 */
export type ArgumentValue =
  | string
  | number
  | boolean
  | Real
  | LayoutEvent
  | ReactElement
  | readonly (ArgumentValue | null | undefined)[]
  | { readonly [key: string]: ArgumentValue | null | undefined }

export type Arguments = { readonly [name: string]: ArgumentValue | null | undefined }

export interface LayoutWidget {
  /** Absent or mistyped arguments take their defaults; only a misused slot throws, while it draws. */
  build(args: Arguments): ReactElement
}

/** Widgets by the names that layouts use. The three libraries are listed in `libraries.ts`. */
export type WidgetLibrary = Readonly<Record<string, LayoutWidget>>

export type SlotScalar = string | number | boolean
export type SlotArguments = Readonly<Record<string, SlotScalar | readonly (SlotScalar | null)[]>>
export type SlotBuilder = (args: SlotArguments) => ReactNode

/** The pieces of native interface that a host offers to the `AppSlot`s of its layout, by slot name. */
export const RfwSlots = createContext<Readonly<Record<string, SlotBuilder>> | null>(null)
