import type { ReactNode } from 'react'
import { service } from '@/app/environment'
import { ValueNotifier } from '@/platform/notifier'

/** How a route stands on the screen: a page covers it, a sheet rises from below, a dialog floats in the middle. */
export type RouteKind = 'page' | 'sheet' | 'dialog'

export interface RouteSpec {
  name: string
  kind: RouteKind
  content: ReactNode
  arguments?: Readonly<Record<string, unknown>>
  /** Whether a tap beside a sheet or dialog, or the back button, closes it. Default true. */
  dismissible?: boolean
  /** Colour behind a sheet or dialog. */
  barrierColor?: string
  /** Lets a dialog reach under notches and system bars. */
  fullBleed?: boolean
  /** For a page that looks the same in both themes; what opens on it looks like it. */
  theme?: 'dark'
  /** A page that slides in like a drawer, from the side where lines begin. */
  drawer?: boolean
  /** Whether pictures of the screen may be taken while it is on top. */
  allowsScreenshots?: boolean
  /** Goes by itself once it was read: until then it stays, above a page that opens meanwhile. */
  passing?: boolean
  /** Stays above everything that opens later, until the page is loaded anew: nobody gets past it. */
  gate?: boolean
}

export interface Route extends RouteSpec {
  readonly key: number
}

/** Asked before a person leaves a route; false keeps it open. */
export type LeaveGuard = () => boolean | Promise<boolean>

/** The stack of pages, sheets and dialogs. Every route answers its opener with the result that it is closed with. */
class Navigator {
  readonly routes = new ValueNotifier<readonly Route[]>([])
  readonly #answers = new Map<number, (result: unknown) => void>()
  readonly #guards = new Map<number, LeaveGuard>()
  #lastKey = 0

  get top(): Route | undefined {
    return this.routes.value.at(-1)
  }

  push<T>(spec: RouteSpec): Promise<T | undefined> {
    const route = this.#routeOf(spec)
    return new Promise((resolve) => {
      this.#answers.set(route.key, resolve as (result: unknown) => void)
      const open = this.routes.value
      const staysAbove = (one: Route) => one.gate || (one.passing && spec.kind === 'page')
      const above = open.filter(staysAbove).map((one) => (one.gate ? one : this.#lifted(one)))
      this.routes.value = [...open.filter((one) => !staysAbove(one)), route, ...above]
    })
  }

  /** The same route as if it had opened just now. */
  #lifted(route: Route): Route {
    const lifted = this.#routeOf(route)
    this.#answers.set(lifted.key, this.#answers.get(route.key)!)
    this.#answers.delete(route.key)
    return lifted
  }

  /** Puts a new first page in place of every open route. */
  replaceAll(spec: RouteSpec): void {
    const old = this.routes.value
    const gates = old.filter((one) => one.gate)
    this.routes.value = [this.#routeOf(spec), ...gates]
    for (const one of old) if (!one.gate) this.#answer(one, undefined)
  }

  /** Puts another first page beneath everything that is open. */
  replaceFirst(spec: RouteSpec): void {
    const [first, ...open] = this.routes.value
    // Under the old key it keeps its place below the others.
    this.routes.value = [first ? { ...spec, key: first.key } : this.#routeOf(spec), ...open]
    if (first) this.#answer(first, undefined)
  }

  /** Closes `route`, wherever it stands, and answers its opener. The first page stays. */
  close(route: Route, result?: unknown): void {
    const index = this.routes.value.findIndex((one) => one.key === route.key)
    if (index <= 0 || route.gate) return
    this.routes.value = this.routes.value.filter((one) => one.key !== route.key)
    this.#answer(route, result)
  }

  pop(result?: unknown): void {
    if (this.top) this.close(this.top, result)
  }

  /** Closes every route above the topmost one that `stays` accepts, or above the first page. What goes by itself may. */
  popUntil(stays: (route: Route) => boolean): void {
    const open = this.routes.value.filter((one, index) => index > 0 && !one.gate && !one.passing)
    for (const route of open.reverse()) {
      if (stays(route)) return
      this.close(route)
    }
  }

  popToFirst(): void {
    this.popUntil(() => false)
  }

  /** The way back of a person: asks the top route's guard first. Answers whether the route was closed. */
  async leave(): Promise<boolean> {
    const route = this.top
    if (!route || route.gate || this.routes.value.length < 2) return false
    const guard = this.#guards.get(route.key)
    if (guard ? !(await guard()) : route.dismissible === false) return false
    // Something may have opened above it while the guard asked.
    if (this.top?.key !== route.key) return false
    this.pop()
    return true
  }

  /** Asks `guard` before a person leaves `route`; the answer removes it again. */
  guard(route: Route, guard: LeaveGuard): () => void {
    this.#guards.set(route.key, guard)
    return () => {
      if (this.#guards.get(route.key) === guard) this.#guards.delete(route.key)
    }
  }

  /** Keys grow along the stack. */
  #routeOf(spec: RouteSpec): Route {
    return { ...spec, key: spec.gate ? Number.MAX_SAFE_INTEGER : ++this.#lastKey }
  }

  #answer(route: Route, result: unknown): void {
    this.#guards.delete(route.key)
    this.#answers.get(route.key)?.(result)
    this.#answers.delete(route.key)
  }
}

export const navigator = service(() => new Navigator())
