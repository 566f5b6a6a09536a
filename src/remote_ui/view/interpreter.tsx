import { isValidElement, memo, type ReactElement, useMemo, useState, useSyncExternalStore } from 'react'
import { Notifier, type Stop } from '@/platform/notifier'
import { type FoundWidget, findWidget, type Libraries } from '@/remote_ui/format/libraries'
import type {
  CallNode,
  LayoutLibrary,
  LayoutNode,
  ListNode,
  LoopNode,
  MapNode,
  Path,
  ReferenceNode,
  SwitchNode,
  WidgetDeclaration,
} from '@/remote_ui/format/tree'
import { LiveValues, Reads, type Values } from '@/remote_ui/view/liveValues'
import { type Arguments, type ArgumentValue, LayoutEvent, Real } from '@/remote_ui/widgets/types'

export type LayoutEventHandler = (name: string, args: Values) => void

/** One layout on the screen: its text as a tree, the widgets that it may place, and the data that it reads. */
export class LayoutRuntime {
  readonly #changes = new Notifier()
  readonly data: LiveValues
  readonly #found = new Map<LayoutLibrary, Map<string, FoundWidget | null>>()

  constructor(
    readonly layout: LayoutLibrary,
    readonly libraries: Libraries,
    data: Values,
    readonly send: LayoutEventHandler,
  ) {
    this.data = new LiveValues(data, this.#changes)
  }

  readonly listen = (listener: () => void): Stop => this.#changes.listen(listener)

  /** A place for the state of one placed widget. */
  stateOf(initial: Values): LiveValues {
    return new LiveValues(initial, this.#changes)
  }

  widget(name: string, home: LayoutLibrary): FoundWidget {
    const known = this.#found.get(home) ?? new Map<string, FoundWidget | null>()
    this.#found.set(home, known)
    const found = known.get(name) ?? findWidget(name, home, this.libraries)
    known.set(name, found)
    if (!found) throw new Error(`The layout places "${name}", which no imported library defines`)
    return found
  }
}

/** Where a node stands: what `args`, `state` and the names of loop items mean there. */
interface Scope {
  readonly runtime: LayoutRuntime
  readonly home: LayoutLibrary
  readonly args: MapNode
  /** The scope that `args` were written in; none around the entry widget. */
  readonly caller: Scope | null
  readonly state: LiveValues
  readonly items: ReadonlyMap<string, Place>
  /** Declarations around this one. */
  readonly depth: number
  /** The scopes of loop bodies by index. They stay the same objects, so that unchanged items are not drawn again. */
  readonly loops: Map<LoopNode, { item: Place; scope: Scope }[]>
}

interface Place {
  readonly node: LayoutNode
  readonly scope: Scope
}

/** More declarations inside each other than this place themselves without an end. */
const deepestDeclaration = 100

/** Where `path` leads below a place: to a node with content of its own, or to a reference into live values. */
function follow({ node, scope }: Place, path: Path, reads: Reads): Place | null {
  switch (node.kind) {
    case 'reference':
      return followReference(node, scope, path, reads)
    case 'switch': {
      const chosen = chosenCase(node, scope, reads)
      return chosen && follow({ node: chosen, scope }, path, reads)
    }
    case 'map':
    case 'list': {
      const [part, ...rest] = path
      if (part === undefined) return { node, scope }
      if (node.kind === 'list') {
        const entry = entriesOf(node, scope, reads)[Number(part)]
        return entry ? follow(entry, rest, reads) : null
      }
      const entry = node.entries.get(String(part))
      return entry ? follow({ node: entry, scope }, rest, reads) : null
    }
    default:
      return path.length ? null : { node, scope }
  }
}

function followReference(node: ReferenceNode, scope: Scope, path: Path, reads: Reads): Place | null {
  const whole = [...node.path, ...path]
  if (node.root === 'data' || node.root === 'state') return { node: { ...node, path: whole }, scope }
  const [name, ...rest] = whole
  if (node.root === 'item') return follow(scope.items.get(String(name)) as Place, rest, reads)
  const given = scope.args.entries.get(String(name))
  return given && scope.caller ? follow({ node: given, scope: scope.caller }, rest, reads) : null
}

function chosenCase(node: SwitchNode, scope: Scope, reads: Reads): LayoutNode | null {
  const input = plain(resolve({ node: node.input, scope }, reads))
  return node.cases.find((one) => plain(one.value) === input)?.node ?? node.otherwise
}

/** A list with its loops written out. An entry without a value is a hole: the others keep their places. */
function entriesOf(list: ListNode, scope: Scope, reads: Reads): (Place | null)[] {
  const entries = list.items.flatMap((node): Place[] => {
    if (node.kind !== 'loop') return [{ node, scope }]
    return itemsOf({ node: node.source, scope }, reads).map((item, index) => ({
      node: node.body,
      scope: loopScope(scope, node, index, item),
    }))
  })
  return entries.map((entry) => {
    const place = follow(entry, [], reads)
    if (place?.node.kind !== 'reference') return place
    return reads.has(liveValues(place.node, place.scope), place.node.path) ? place : null
  })
}

/** What a loop goes through. It leaves holes out: over a list of one thing it draws only where that thing is there. */
function itemsOf(source: Place, reads: Reads): Place[] {
  const place = follow(source, [], reads)
  if (place?.node.kind === 'list') return entriesOf(place.node, place.scope, reads).filter((entry) => entry !== null)
  if (place?.node.kind !== 'reference') return []
  const { node, scope } = place
  return Array.from({ length: reads.count(liveValues(node, scope), node.path) }, (_, index) => ({
    node: { ...node, path: [...node.path, index] },
    scope,
  }))
}

function loopScope(scope: Scope, loop: LoopNode, index: number, item: Place): Scope {
  const scopes = scope.loops.get(loop) ?? []
  scope.loops.set(loop, scopes)
  const known = scopes[index]
  if (known && isSamePlace(known.item, item)) return known.scope
  const inner: Scope = { ...scope, items: new Map(scope.items).set(loop.item, item), loops: new Map() }
  scopes[index] = { item, scope: inner }
  return inner
}

const isSamePlace = (one: Place, other: Place): boolean =>
  one.scope === other.scope &&
  (one.node === other.node ||
    (one.node.kind === 'reference' &&
      other.node.kind === 'reference' &&
      one.node.root === other.node.root &&
      one.node.path.join('\0') === other.node.path.join('\0')))

const liveValues = (node: ReferenceNode, scope: Scope): LiveValues =>
  node.root === 'data' ? scope.runtime.data : scope.state

function resolve(from: Place, reads: Reads): ArgumentValue | null | undefined {
  const place = follow(from, [], reads)
  if (!place) return undefined
  const { node, scope } = place
  switch (node.kind) {
    case 'literal':
      return node.value
    case 'reference':
      return reads.value(liveValues(node, scope), node.path) as ArgumentValue
    case 'map':
      return argumentsOf(node, scope, reads)
    case 'list':
      return entriesOf(node, scope, reads).map((entry) => entry && resolve(entry, reads))
    case 'call':
      return <PlacedWidget call={node} scope={scope} />
    // What an event says is read when it happens.
    case 'event':
      return new LayoutEvent((payload) => {
        const own = plain(argumentsOf(node.args, scope, new Reads())) as Values
        scope.runtime.send(node.name, { ...own, ...payload })
      })
    case 'assign':
      return new LayoutEvent(() => scope.state.set(node.path, resolve({ node: node.value, scope }, new Reads())))
    default:
      return undefined
  }
}

const argumentsOf = (map: MapNode, scope: Scope, reads: Reads): Arguments =>
  Object.fromEntries([...map.entries].map(([name, node]) => [name, resolve({ node, scope }, reads)]))

/** Without the difference between 8 and 8.0, which ends where a layout hands values out. */
function plain(value: unknown): unknown {
  if (value instanceof Real) return value.value
  if (Array.isArray(value)) return value.map(plain)
  if (typeof value !== 'object' || value === null || Object.getPrototypeOf(value) !== Object.prototype) return value
  return Object.fromEntries(Object.entries(value).map(([key, one]) => [key, plain(one)]))
}

/** Draws again when what `reads` has noted differs. */
function useReads(runtime: LayoutRuntime, reads: Reads): void {
  useSyncExternalStore(runtime.listen, () => (reads.current ? reads : null))
}

const PlacedWidget = memo(function PlacedWidget({ call, scope }: { call: CallNode; scope: Scope }) {
  const reads = new Reads()
  const found = scope.runtime.widget(call.name, scope.home)
  const element =
    'native' in found ? (
      found.native.build(argumentsOf(call.args, scope, reads))
    ) : (
      <DeclaredWidget key={call.name} {...found} runtime={scope.runtime} args={call.args} caller={scope} />
    )
  useReads(scope.runtime, reads)
  return element
})

interface DeclaredWidgetProps {
  runtime: LayoutRuntime
  declaration: WidgetDeclaration
  home: LayoutLibrary
  args: MapNode
  caller: Scope | null
}

function DeclaredWidget({ runtime, declaration, home, args, caller }: DeclaredWidgetProps): ReactElement | null {
  const depth = (caller?.depth ?? 0) + 1
  if (depth > deepestDeclaration) throw new Error(`The layout's widget "${declaration.name}" places itself`)
  const scopeWith = (state: LiveValues): Scope => ({
    ...{ runtime, home, args, caller, state, depth },
    items: new Map(),
    loops: new Map(),
  })
  const [state] = useState(() => {
    const none = runtime.stateOf({})
    return declaration.state ? runtime.stateOf(argumentsOf(declaration.state, scopeWith(none), new Reads())) : none
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: the scope stays as long as everything in it does
  const scope = useMemo(() => scopeWith(state), [runtime, home, args, caller, state, depth])
  const reads = new Reads()
  const element = resolve({ node: declaration.root, scope }, reads)
  useReads(runtime, reads)
  if (element === undefined || element === null) return null
  if (!isValidElement(element)) throw new Error(`The layout's widget "${declaration.name}" is no widget`)
  return element as ReactElement
}

const noArguments: MapNode = { kind: 'map', entries: new Map() }

/** Draws a widget that the layout itself declares, without arguments. */
export function LayoutWidgetView({ runtime, name }: { runtime: LayoutRuntime; name: string }) {
  const declaration = runtime.layout.widgets.find((one) => one.name === name)
  if (!declaration) throw new Error(`The layout declares no widget "${name}"`)
  return (
    <DeclaredWidget
      runtime={runtime}
      declaration={declaration}
      home={runtime.layout}
      args={noArguments}
      caller={null}
    />
  )
}
