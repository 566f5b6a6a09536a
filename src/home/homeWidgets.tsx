/*
 * Makes the blocks of the home available to remote layouts as a widget library. Each entry pairs a
 * component with readers that turn a layout's loosely typed arguments into props. Most blocks take
 * no arguments; `QuickEdit` and `Showcase` are adapters that check names from the layout against
 * what the app knows before they pass them on. Names that are unknown never stop the drawing: they
 * are skipped or replaced by a default, or the content is shown without its anchor.
 */
import { logWarning } from '@/app/logging/log'
import { HomeFooter } from '@/home/blocks/HomeFooter'
import { HomeFrame } from '@/home/blocks/HomeFrame'
import { HomeHeader } from '@/home/blocks/HomeHeader'
import { HomeHub } from '@/home/blocks/HomeHub'
import { HomeSections } from '@/home/blocks/HomeSections'
import { HomeToolMenu, type ToolMenuLook } from '@/home/blocks/HomeToolMenu'
import { chosenToolGroups, homeToolGroups, initialToolGroupIndex } from '@/home/quickEdit'
import { type HomeShowcaseAnchor, ShowcaseAnchor, showcaseAnchors } from '@/home/showcaseAnchors'
import {
  child,
  children,
  color,
  listOf,
  number,
  numberOf,
  type PropsOf,
  type Read,
  text,
  textOf,
  truth,
  widget,
} from '@/remote_ui/widgets/arguments'
import type { WidgetLibrary } from '@/remote_ui/widgets/types'

/** Left, top, right and bottom; missing ones repeat those on the other side. Unlike elsewhere, integers count. */
const padding: Read<string | undefined> = (args, name) => {
  // One side is enough: [8] gives 8px all around, and [1, 2] gives 2px above and below and 1px
  // left and right. An empty list gives undefined, so that no padding is set at all.
  const sides = listOf(args[name]).map(numberOf)
  if (!sides.length) return undefined
  const left = sides[0] ?? 0
  const top = sides[1] ?? left
  return [top, sides[2] ?? left, sides[3] ?? top, left].map((side) => `${side}px`).join(' ')
}

/** The names in a list, or null for something that is no list. */
const names: Read<string[] | null> = (args, name) =>
  Array.isArray(args[name]) ? listOf(args[name]).flatMap((item) => textOf(item) ?? []) : null

/**
 * The keys are both the argument names in layouts and the keys of the look that the menu receives,
 * so renaming one changes both sides.
 */
const lookArguments = {
  titleColor: color(),
  titleFontSize: number(),
  horizontalPadding: number(),
  titleTabsGap: number(),
  tabsToolsGap: number(),
  tabSelectedColor: color(),
  tabSelectedContentColor: color(),
  tabColor: color(),
  tabIconSize: number(),
  tabRadius: number(),
  tabIconLabelGap: number(),
  tabLabelFontSize: number(),
  tabPadding: padding,
  tabSpacing: number(),
  toolBackgroundColor: color(),
  toolIconColor: color(),
  toolLabelColor: color(),
  toolWidth: number(),
  toolSpacing: number(),
  toolRunSpacing: number(),
  toolCircleSize: number(),
  toolIconSize: number(),
  toolLabelGap: number(),
  toolLabelHeight: number(),
  toolLabelFontSize: number(),
} as const satisfies Record<string, Read<ToolMenuLook[string]>>

/**
 * An argument added here that is not part of the look also has to be taken out by name in
 * `QuickEdit`, or it ends up among the look's values.
 */
const quickEditArguments = {
  ...lookArguments,
  groups: names,
  title: text(),
  showTitle: truth(true),
  initialGroup: text(),
  maxWidth: number(),
}

function QuickEdit(args: PropsOf<typeof quickEditArguments>) {
  const { groups: wanted, title, showTitle, initialGroup, maxWidth, ...look } = args
  const groups = chosenToolGroups(homeToolGroups(), wanted)
  // Gives -1 when no group is named, and also when the named group is unknown, was not chosen or
  // has no tools to offer. The app's own choice then applies.
  const initial = groups.findIndex(({ kind }) => kind === initialGroup)
  // Arguments that the layout left out are read as undefined. They are removed here, so that the
  // look has keys just for what was set.
  const given = Object.entries(look).filter(([, value]) => value !== undefined)
  return (
    <div style={{ inlineSize: '100%', maxInlineSize: maxWidth, marginInline: 'auto' }}>
      <HomeToolMenu
        groups={groups}
        initialIndex={initial < 0 ? initialToolGroupIndex(groups) : initial}
        title={showTitle ? title : ''}
        look={Object.fromEntries(given)}
      />
    </div>
  )
}

interface ShowcaseProps {
  anchor: string | undefined
  content: React.ReactElement | undefined
}

function Showcase({ anchor, content }: ShowcaseProps) {
  // Looks at own keys only, so that an inherited name such as "toString" does not pass for an
  // anchor.
  if (anchor !== undefined && Object.hasOwn(showcaseAnchors, anchor))
    return <ShowcaseAnchor anchor={anchor as HomeShowcaseAnchor}>{content}</ShowcaseAnchor>
  // A mistake in the name costs only the anchor: the content is still shown. A missing name ends
  // here as well.
  logWarning(`unknown home showcase anchor "${anchor}"`)
  return content
}

/** "home": the pieces of the app's own home that its layouts may place. */
export const homeWidgets: WidgetLibrary = {
  HomeFrame: widget(HomeFrame, { children }),
  HomeHeader: widget(HomeHeader, {}),
  HomeHub: widget(HomeHub, {}),
  HomeQuickEdit: widget(QuickEdit, quickEditArguments),
  HomeSections: widget(HomeSections, {}),
  HomeFooter: widget(HomeFooter, {}),
  HomeShowcase: widget(Showcase, { anchor: text(), content: (args) => child(args, 'child') }),
}
