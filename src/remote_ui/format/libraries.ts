import type { LayoutLibrary, WidgetDeclaration } from '@/remote_ui/format/tree'
import type { LayoutWidget, WidgetLibrary } from '@/remote_ui/widgets/types'

/** What layouts may import: tables of native widgets, and further layouts. */
export type Libraries = Readonly<Record<string, WidgetLibrary | LayoutLibrary>>

/** A native widget, or a declaration with the layout that it stands in. */
export type FoundWidget =
  { readonly native: LayoutWidget } | { readonly declaration: WidgetDeclaration; readonly home: LayoutLibrary }

const isLayout = (library: WidgetLibrary | LayoutLibrary): library is LayoutLibrary => Array.isArray(library.imports)

/** What `name` means inside `home`: its own declarations win, then its imports in their order. */
export function findWidget(name: string, home: LayoutLibrary, libraries: Libraries): FoundWidget | null {
  const visited = new Set<string>()
  const search = (layout: LayoutLibrary): FoundWidget | null => {
    const declaration = layout.widgets.find((one) => one.name === name)
    if (declaration) return { declaration, home: layout }
    for (const title of layout.imports) {
      if (visited.has(title) || !Object.hasOwn(libraries, title)) continue
      visited.add(title)
      const library = libraries[title]!
      const found = isLayout(library) ? search(library) : nativeWidget(library, name)
      if (found) return found
    }
    return null
  }
  return search(home)
}

function nativeWidget(library: WidgetLibrary, name: string): FoundWidget | null {
  const native = Object.hasOwn(library, name) ? library[name] : undefined
  return native ? { native } : null
}
