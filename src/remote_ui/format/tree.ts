import type { Real } from '@/remote_ui/widgets/types'

/** A layout text as a plain tree. Nothing in it is ever evaluated as code. */
export interface LayoutLibrary {
  /** Dotted names of the libraries whose widgets it may place. */
  readonly imports: readonly string[]
  readonly widgets: readonly WidgetDeclaration[]
}

export interface WidgetDeclaration {
  readonly name: string
  readonly state: MapNode | null
  readonly root: LayoutNode
}

export type Path = readonly (string | number)[]

export interface LiteralNode {
  readonly kind: 'literal'
  readonly value: string | number | boolean | Real
}
export interface MapNode {
  readonly kind: 'map'
  readonly entries: ReadonlyMap<string, LayoutNode>
}
export interface ListNode {
  readonly kind: 'list'
  readonly items: readonly LayoutNode[]
}
/** Inside a list: its body once for every item of the source. */
export interface LoopNode {
  readonly kind: 'loop'
  readonly item: string
  readonly source: LayoutNode
  readonly body: LayoutNode
}
export interface CallNode {
  readonly kind: 'call'
  readonly name: string
  readonly args: MapNode
}
/** `data` is the host's map, `args` the arguments of the enclosing declaration, `item` the first part of the path. */
export interface ReferenceNode {
  readonly kind: 'reference'
  readonly root: 'data' | 'args' | 'state' | 'item'
  readonly path: Path
}
export interface SwitchNode {
  readonly kind: 'switch'
  readonly input: LayoutNode
  readonly cases: readonly { readonly value: LiteralNode['value']; readonly node: LayoutNode }[]
  readonly otherwise: LayoutNode | null
}
export interface EventNode {
  readonly kind: 'event'
  readonly name: string
  readonly args: MapNode
}
export interface AssignNode {
  readonly kind: 'assign'
  readonly path: Path
  readonly value: LayoutNode
}

export type LayoutNode =
  LiteralNode | MapNode | ListNode | LoopNode | CallNode | ReferenceNode | SwitchNode | EventNode | AssignNode

function childrenOf(node: LayoutNode): Iterable<LayoutNode> {
  switch (node.kind) {
    case 'literal':
    case 'reference':
      return []
    case 'map':
      return node.entries.values()
    case 'list':
      return node.items
    case 'loop':
      return [node.source, node.body]
    case 'call':
    case 'event':
      return node.args.entries.values()
    case 'switch':
      return [node.input, ...node.cases.map((one) => one.node), ...(node.otherwise ? [node.otherwise] : [])]
    case 'assign':
      return [node.value]
  }
}

/** Every node below `node`, itself first, also those of switch cases that never show. */
function* nodesOf(node: LayoutNode): Generator<LayoutNode> {
  yield node
  for (const child of childrenOf(node)) yield* nodesOf(child)
}

export function* nodesOfWidget({ state, root }: WidgetDeclaration): Generator<LayoutNode> {
  if (state) yield* nodesOf(state)
  yield* nodesOf(root)
}
