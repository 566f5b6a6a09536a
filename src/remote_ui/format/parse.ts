import type {
  CallNode,
  LayoutLibrary,
  LayoutNode,
  ListNode,
  LiteralNode,
  MapNode,
  Path,
  ReferenceNode,
  SwitchNode,
  WidgetDeclaration,
} from '@/remote_ui/format/tree'
import { Real } from '@/remote_ui/widgets/types'

/*
 * The text format of layouts:
 *
 *     library   = { "import" name { "." name } } { "widget" name [ map ] "=" value }
 *     value     = text | number | "true" | "false" | map | list | call | reference | switch | event | assignment
 *     map       = "{" [ (name | text) ":" value { "," … } ] "}"
 *     list      = "[" [ entry { "," … } ] "]"        entry = value | "for" name "in" value ":" value
 *     call      = name "(" [ name ":" value { "," … } ] ")"
 *     reference = ("data" | "args" | "state" | name of a loop item) { "." (name | index) }
 *     switch    = "switch" value "{" [ (literal | "default") ":" value { "," … } ] "}"
 *     event     = "event" text [ map ]
 *     assign    = "set" "state" { "." (name | index) } "=" value
 *
 * The map after a widget's name is its initial state. A comma may follow the last entry; "//" begins a comment. 8 is an
 * integer and 8.0 a real number, and both keep their kind; 0xAARRGGBB is an integer.
 */

class LayoutSyntaxError extends Error {
  constructor(message: string, source: string, position: number) {
    const before = source.slice(0, position).split('\n')
    super(`${message} at line ${before.length}, column ${(before.at(-1) ?? '').length + 1}`)
    this.name = 'LayoutSyntaxError'
  }
}

/** Far deeper than any layout; keeps a broken one from exhausting the stack of whoever walks the tree. */
const deepestNesting = 200

const reserved = new Set('import widget data args state switch default event set for in true false'.split(' '))
const escapes: Record<string, string> = { n: '\n', t: '\t', '"': '"', '\\': '\\' }

export function parseLibrary(source: string): LayoutLibrary {
  let at = 0
  let depth = 0
  /** Loop items that can be named at the current place, the innermost last. */
  const items: string[] = []

  const fail = (message: string): never => {
    throw new LayoutSyntaxError(message, source, at)
  }

  function skipBlank(): void {
    match(/(?:\s|\/\/[^\n]*)+/y)
  }

  /** What the sticky pattern finds here; moves behind it. */
  function match(pattern: RegExp): string | null {
    pattern.lastIndex = at
    const found = pattern.exec(source)
    if (!found) return null
    at = pattern.lastIndex
    return found[0]
  }

  function accept(sign: string): boolean {
    skipBlank()
    if (!source.startsWith(sign, at)) return false
    at += sign.length
    return true
  }

  function expect(sign: string): void {
    if (!accept(sign)) fail(`Expected "${sign}"`)
  }

  function peekName(): string | null {
    skipBlank()
    const start = at
    const name = match(/[A-Za-z_]\w*/y)
    at = start
    return name
  }

  function acceptWord(word: string): boolean {
    if (peekName() !== word) return false
    at += word.length
    return true
  }

  function name(): string {
    skipBlank()
    return match(/[A-Za-z_]\w*/y) ?? fail('Expected a name')
  }

  function freeName(): string {
    const word = peekName()
    if (word && reserved.has(word)) fail(`"${word}" is a word of the format and cannot be a name`)
    return name()
  }

  function text(): string {
    expect('"')
    let result = ''
    for (;;) {
      result += match(/[^"\\\n]+/y) ?? ''
      if (accept1('"')) return result
      if (!accept1('\\')) fail('Expected the end of the text')
      const code = match(/u\{[0-9a-fA-F]{1,6}\}/y)
      if (code) {
        const point = Number.parseInt(code.slice(2, -1), 16)
        if (point > 0x10ffff) fail('There is no such character')
        result += String.fromCodePoint(point)
      } else {
        result += escapes[source[at] ?? ''] ?? fail('Unknown escape')
        at++
      }
    }
  }

  /** Like `accept`, but blanks count. */
  function accept1(sign: string): boolean {
    if (source[at] !== sign) return false
    at++
    return true
  }

  /** Entries between two signs, with commas between them and one allowed after the last. */
  function entries(open: string, close: string, read: () => void): void {
    expect(open)
    while (!accept(close)) {
      read()
      if (accept(close)) return
      expect(',')
    }
  }

  function map(open = '{', close = '}'): MapNode {
    const result = new Map<string, LayoutNode>()
    entries(open, close, () => {
      skipBlank()
      const key = source[at] === '"' ? text() : name()
      if (result.has(key)) fail(`"${key}" stands here twice`)
      expect(':')
      result.set(key, value())
    })
    return { kind: 'map', entries: result }
  }

  function list(): ListNode {
    const result: LayoutNode[] = []
    entries('[', ']', () => {
      if (!acceptWord('for')) {
        result.push(value())
        return
      }
      const item = freeName()
      if (!acceptWord('in')) fail('Expected "in"')
      const from = value()
      expect(':')
      items.push(item)
      result.push({ kind: 'loop', item, source: from, body: value() })
      items.pop()
    })
    return { kind: 'list', items: result }
  }

  function literal(): LiteralNode | null {
    skipBlank()
    if (source[at] === '"') return { kind: 'literal', value: text() }
    const hex = match(/0x[0-9a-fA-F]+/y)
    if (hex) return { kind: 'literal', value: Number(hex) }
    const real = match(/-?\d+\.\d+/y)
    if (real) {
      const number = Number(real)
      return { kind: 'literal', value: Number.isInteger(number) ? new Real(number) : number }
    }
    const whole = match(/-?\d+/y)
    if (whole) return { kind: 'literal', value: Number(whole) }
    if (acceptWord('true')) return { kind: 'literal', value: true }
    if (acceptWord('false')) return { kind: 'literal', value: false }
    return null
  }

  function path(): (string | number)[] {
    const result: (string | number)[] = []
    while (accept1('.')) {
      const part = match(/\w+/y) ?? fail('Expected a name or an index')
      result.push(/^\d+$/.test(part) ? Number(part) : part)
    }
    return result
  }

  function switchOn(): SwitchNode {
    const input = value()
    const cases: { value: LiteralNode['value']; node: LayoutNode }[] = []
    let otherwise: LayoutNode | null = null
    entries('{', '}', () => {
      const isDefault = acceptWord('default')
      const one = isDefault ? null : (literal() ?? fail('Expected a text, a number, true, false or "default"'))
      expect(':')
      if (one) cases.push({ value: one.value, node: value() })
      else if (otherwise) fail('"default" stands here twice')
      else otherwise = value()
    })
    return { kind: 'switch', input, cases, otherwise }
  }

  function value(): LayoutNode {
    if (++depth > deepestNesting) fail('The layout is nested too deeply')
    const node = valueInside()
    depth--
    return node
  }

  function valueInside(): LayoutNode {
    const simple = literal()
    if (simple) return simple
    if (source[at] === '{') return map()
    if (source[at] === '[') return list()
    const word = name()
    switch (word) {
      case 'data':
      case 'args':
      case 'state':
        return { kind: 'reference', root: word, path: path() }
      case 'switch':
        return switchOn()
      case 'event': {
        const event = text()
        skipBlank()
        return { kind: 'event', name: event, args: source[at] === '{' ? map() : noArguments }
      }
      case 'set': {
        if (!acceptWord('state')) fail('Only state can be set')
        const target: Path = path()
        if (!target.length) fail('Expected the name of a state value')
        expect('=')
        return { kind: 'assign', path: target, value: value() }
      }
    }
    if (items.includes(word))
      return { kind: 'reference', root: 'item', path: [word, ...path()] } satisfies ReferenceNode
    if (reserved.has(word)) fail(`Unexpected "${word}"`)
    skipBlank()
    if (source[at] !== '(') fail(`"${word}" is neither a widget with its arguments nor an item of a loop around it`)
    return { kind: 'call', name: word, args: map('(', ')') } satisfies CallNode
  }

  const imports: string[] = []
  while (acceptWord('import')) {
    let library = name()
    while (accept1('.')) library += `.${name()}`
    imports.push(library)
  }
  const widgets: WidgetDeclaration[] = []
  while (acceptWord('widget')) {
    const own = freeName()
    if (widgets.some((one) => one.name === own)) fail(`The widget "${own}" is declared twice`)
    skipBlank()
    const state = source[at] === '{' ? map() : null
    expect('=')
    widgets.push({ name: own, state, root: value() })
  }
  skipBlank()
  if (at < source.length) fail(widgets.length ? 'Expected a widget' : 'Expected an import or a widget')
  return { imports, widgets }
}

const noArguments: MapNode = { kind: 'map', entries: new Map() }

const keptParses = 8
const parses = new Map<string, LayoutLibrary>()

/** `parseLibrary`, remembering the texts used last: a check before a page opens and its display parse it once. */
export function parseLibraryCached(source: string): LayoutLibrary {
  const library = parses.get(source) ?? parseLibrary(source)
  parses.delete(source)
  parses.set(source, library)
  const [oldest] = parses.keys()
  if (parses.size > keptParses && oldest !== undefined) parses.delete(oldest)
  return library
}
