/*
 * Ties the widget names that layouts write to React components, and says for each property how its
 * value is read from the raw arguments. When a widget is built, each reader gets the whole
 * argument map and the name of its property, and the results become the props. A property name is
 * therefore usually also the argument name, so renaming a prop changes what layouts have to write.
 * An argument of the wrong kind mostly counts as absent and takes the default given here, which
 * makes these defaults part of how existing layouts look.
 */
import { HiddenTapSwitch } from '@/gui_widgets/controls/HiddenTapSwitch'
import { animatedWidgets } from '@/remote_ui/widgets/animatedWidgets'
import {
  alignment,
  child,
  children,
  color,
  event,
  eventOf,
  insets,
  integer,
  mapOf,
  maps,
  number,
  oneOf,
  optionalOneOf,
  type Read,
  requiredChild,
  text,
  textOf,
  texts,
  truth,
  widget,
} from '@/remote_ui/widgets/arguments'
import { gradientCss } from '@/remote_ui/widgets/gradient'
import { mediaWidgets } from '@/remote_ui/widgets/mediaWidgets'
import { namedIconFor, starIcon } from '@/remote_ui/widgets/namedIcons'
import { decoratedTextLook, textLook, themeTextStyleFor } from '@/remote_ui/widgets/textLook'
import { appCountdown, appCountText, appRichText, appText, gradientText } from '@/remote_ui/widgets/textWidgets'
import type { WidgetLibrary } from '@/remote_ui/widgets/types'
import { Blur, Button, Pill, Positioned, RadialGlow, Surface } from '@/remote_ui/widgets/views/buttons'
import { ContentFooter } from '@/remote_ui/widgets/views/ContentFooter'
import { Checkbox, SelectList, SelectRow, StarRating } from '@/remote_ui/widgets/views/inputs'
import { Grid, LerpPadding, List, ScrollTarget, ScrollView } from '@/remote_ui/widgets/views/lists'
import { Slot, slotArguments } from '@/remote_ui/widgets/views/slot'
import { Icon, IgnorePointer, ScreenBox, Tap, Tilt } from '@/remote_ui/widgets/views/taps'

/**
 * Only a missing or non-text argument gives the fallback. An empty text is still a text, so it
 * goes to namedIconFor like any other name.
 */
const iconAsset = (fallback: typeof starIcon.filled): Read<typeof starIcon.filled> => {
  return (args, name) => (textOf(args[name]) === undefined ? fallback : namedIconFor(textOf(args[name])!))
}

/** The icon of a button: a vector picture wins over a named one. */
const buttonIcon: Read<{ asset: typeof starIcon.filled; label: string } | undefined> = (args) => {
  // Anything but a map gives undefined here, and the optional reads below then fall through to the
  // named icon.
  const svg = mapOf(args.svg)
  const path = textOf(svg?.path)
  // An empty path counts as none, so the name in "icon" gets its turn. With svg { path: 'a.svg' }
  // and icon 'star', the result is the asset 'a.svg' with an empty package and an empty label, and
  // 'star' is never looked up.
  if (path) return { asset: { path, package: textOf(svg?.package) ?? '' }, label: textOf(svg?.label) ?? '' }
  const name = textOf(args.icon)
  // A named icon carries no label of its own; only the svg map can bring one.
  return name === undefined ? undefined : { asset: namedIconFor(name), label: '' }
}

/**
 * Shared by the lists and the scroll view, so a change here reaches all of them. An unknown word
 * for direction or clipping falls back to the default, while physics passes on whatever text is
 * given. Padding has to be written in reals: [16.0, 8.0] gives 8px above and below and 16px at
 * both sides, but a list that starts with an integer gives no padding at all.
 */
const scrolling = {
  scrollDirection: oneOf(['vertical', 'horizontal'], 'vertical'),
  physics: text(),
  padding: insets,
  clipBehavior: oneOf(['hardEdge', 'none', 'antiAlias', 'antiAliasWithSaveLayer'], 'hardEdge'),
} as const

/**
 * The separated list takes these same properties and adds only its separator. Empty entries among
 * the children are dropped, so a choice without a result leaves no gap.
 */
const listed = { ...scrolling, children, shrinkWrap: truth(false), cacheExtent: number() } as const

/**
 * One shape for the single row and the rows of the list, so both start from the same look. The
 * default colours are plain CSS, which a layout cannot write itself: it gives an integer or a "$"
 * name, and a text such as "#fff" would end in the default. Without a borderColor the component
 * gets undefined.
 */
const selectShape = { height: number(68), radius: number(18), background: color('#1a1212'), borderColor: color() }

/** "app": the widgets of this app that layouts may place. */
export const appWidgetLibrary: WidgetLibrary = {
  // Texts
  AppText: appText,
  AppCountText: appCountText,
  AppRichText: appRichText,
  AppCountdown: appCountdown,
  GradientText: gradientText,

  // Boxes and buttons
  AppSurface: widget(Surface, { color: color('var(--surface)'), child }),
  AppPill: widget(Pill, {
    background: color('rgb(255 255 255 / 6%)'),
    border: color('rgb(255 255 255 / 8%)'),
    radius: number(100),
    child,
  }),
  AppRadialGlow: widget(RadialGlow, {
    // Reads three arguments for one prop, since the gradient depends on the proportions of the
    // glow as well as on its own map.
    gradient: (args) => {
      const [across, down] = [number()(args, 'radiusX'), number()(args, 'radiusY')]
      // Radii of 120 across and 60 down give a ratio of 2. If either is missing or zero the ratio
      // is 1, which also keeps a division by zero out of the CSS.
      return gradientCss(mapOf(args.gradient), across && down ? across / down : 1)
    },
    radius: number(),
    child,
  }),
  AppBlur: widget(Blur, {
    width: number(0),
    height: number(0),
    sigma: number(0),
    color: color('var(--primary)'),
    radius: number(),
    shape: text(),
    overflow: truth(true),
  }),
  AppPositioned: widget(Positioned, {
    top: number(),
    left: number(),
    right: number(),
    bottom: number(),
    width: number(),
    height: number(),
    safeTopFactor: number(0),
    safeTop: number(),
    child: requiredChild,
  }),
  AppButton: widget(Button, {
    label: text(''),
    onTap: event,
    variant: oneOf(['raised', 'text', 'outlined'], 'raised'),
    foreground: color(),
    styleForeground: truth(false),
    background: color(),
    overlay: color(),
    // Gathers the text properties of the label into one prop, so the layout writes them directly
    // on the button and not under "look".
    look: (args, name) => {
      const look = textLook(args, name)
      // "style" wins over "textStyle" whenever it is a text, even an empty one: that hides
      // "textStyle" and leads to the default class below.
      const role = textOf(args.style) ?? textOf(args.textStyle)
      // The class name has to come after the spread, or one from textLook would replace it. A
      // button that names no style gets textStyle08.
      return { ...look, className: role ? themeTextStyleFor(role) : 'textStyle08' }
    },
    fit: optionalOneOf(['clip', 'fit', 'slide']),
    maxLines: integer(),
    alignment: alignment(),
    radius: number(),
    borderColor: color(),
    borderWidth: number(1),
    minHeight: number(),
    padding: insets,
    elevation: number(),
    icon: buttonIcon,
    iconSize: number(20),
    expanded: truth(false),
    height: number(),
  }),

  // Choices
  AppSelectRow: widget(SelectRow, { ...selectShape, child: requiredChild, onTap: event }),
  AppSelectList: widget(SelectList, {
    ...selectShape,
    items: maps({ emoji: text(''), label: text('') }),
    onSelect: eventOf((index: number) => ({ index })),
    gap: number(13),
    armedBackground: color(),
    accent: color('#b06eff'),
    glowColor: color(),
    emojiSize: number(22),
    labelSize: number(17),
    labelWeight: integer(600),
    labelColor: color('#fff'),
    beatMs: integer(150),
  }),
  AppStarRating: widget(StarRating, {
    count: integer(5),
    value: integer(0),
    size: number(32),
    spacing: number(4),
    activeColor: color('#ffb800'),
    inactiveColor: color('var(--ink-muted)'),
    icon: iconAsset(starIcon.filled),
    emptyIcon: iconAsset(starIcon.empty),
    labels: texts,
    onRate: eventOf((value: number) => ({ value })),
  }),
  AppCheckbox: widget(Checkbox, {
    value: truth(false),
    label: text(''),
    look: decoratedTextLook,
    activeColor: color('var(--primary)'),
    checkColor: color('var(--on-primary)'),
    borderColor: color('var(--ink-muted)'),
    boxSize: number(22),
    radius: number(4),
    gap: number(10),
    onChanged: eventOf((value: boolean) => ({ value })),
  }),

  // Taps and small wrappers
  AppTap: widget(
    Tap,
    {
      label: text(),
      cursor: text(),
      onTap: event,
      enabled: truth(true),
      child,
      ink: truth(false),
      behavior: text(),
      radius: number(),
      button: truth(true),
    },
    (args) => textOf(args.id),
  ),
  AppMultiTap: widget(HiddenTapSwitch, {
    // The control takes its content as children, but layouts write it under "child", so the reader
    // is called with that name instead of its own. A missing widget then shows the error mark
    // labelled "child".
    children: (args) => requiredChild(args, 'child'),
    // Layouts name this event "onComplete". Without one the prop is undefined, and when it fires
    // the payload is empty.
    onSwitch: (args) => event(args, 'onComplete'),
  }),
  AppIgnorePointer: widget(IgnorePointer, { ignoring: truth(true), child }),
  AppScreenBox: widget(ScreenBox, { widthFactor: number(1), widthOffset: number(0), height: number(), child }),
  AppTilt: widget(Tilt, { rotateDeg: number(0), dx: number(0), dy: number(0), child: requiredChild }),
  AppIcon: widget(Icon, { name: text(''), size: number(22), color: color(), label: text() }),

  // Lists
  AppList: widget(List, listed),
  AppSeparatedList: widget(List, { ...listed, separator: child }),
  AppGrid: widget(Grid, {
    children,
    columns: integer(2),
    spacing: number(0),
    runSpacing: number(),
    childAspectRatio: number(1),
    masonry: truth(false),
    padding: insets,
    physics: text(),
    shrinkWrap: truth(false),
    cacheExtent: number(),
  }),
  AppScrollView: widget(ScrollView, { ...scrolling, child }),
  AppScrollTarget: widget(ScrollTarget, { id: text(''), child: requiredChild }),
  AppLerpPadding: widget(LerpPadding, {
    min: number(0),
    max: number(),
    fromWidth: number(0),
    toWidth: number(),
    child,
  }),

  ...animatedWidgets,
  ...mediaWidgets,

  AppSlot: widget(Slot, { name: text(''), args: slotArguments }),
  AppContentFooter: widget(ContentFooter, {
    leftPadding: number(250),
    topPadding: number(100),
    bottomPadding: number(10),
    columnSpacing: number(56),
    titleSpacing: number(23),
    itemSpacing: number(20),
  }),
}
