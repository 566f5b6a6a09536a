/*
 * Maps the names that a layout writes to the basic layout views, each paired with an object of
 * readers that turn the raw arguments into the view's props. A reader such as `extent` receives
 * the whole argument map plus the name it is listed under, so the keys of these objects are the
 * argument names a layout must use. Values given to the reader makers, such as the 1 in
 * `number(1)`, are the defaults. `extent` is shared with the media widgets, which import it from
 * here, so a change to it also changes how images and videos are sized.
 */
import {
  alignment,
  child,
  children,
  color,
  insets,
  integer,
  number,
  numberOf,
  oneOf,
  type Read,
  requiredChild,
  truth,
  widget,
} from '@/remote_ui/widgets/arguments'
import { gradient } from '@/remote_ui/widgets/gradient'
import { shadows } from '@/remote_ui/widgets/textLook'
import { appText } from '@/remote_ui/widgets/textWidgets'
import type { WidgetLibrary } from '@/remote_ui/widgets/types'
import {
  Align,
  Center,
  Clip,
  Column,
  crossNames,
  DecoratedBox,
  Expanded,
  type Extent,
  mainNames,
  Opacity,
  Padding,
  Row,
  SafeArea,
  SizedBox,
  Stack,
} from '@/remote_ui/widgets/views/boxes'

/** A number of pixels, or "infinity" for all the room there is. */
export const extent: Read<Extent> = (args, name) => (args[name] === 'infinity' ? 'infinity' : numberOf(args[name]))

/**
 * Row and Column take the same arguments except for the default of `cross`, so each spreads this
 * object and adds its own: a Row centres its children across its direction, a Column stretches
 * them. An argument added here reaches both widgets. It is not the `flex` argument of Expanded,
 * which is a whole number with a default of 1.
 */
const flex = { children, gap: number(0), main: oneOf(mainNames, 'start'), wrap: truth(false) }

/** "core.widgets": what every layout is built from. */
export const coreWidgetLibrary: WidgetLibrary = {
  Row: widget(Row, { ...flex, cross: oneOf(crossNames, 'center') }),
  Column: widget(Column, { ...flex, cross: oneOf(crossNames, 'stretch') }),
  Stack: widget(Stack, { children, expand: truth(false), clip: truth(false) }),
  Expanded: widget(Expanded, { flex: integer(1), least: number(0), child }),
  Padding: widget(Padding, { padding: insets, child }),
  Center: widget(Center, { child: requiredChild }),
  Align: widget(Align, { alignment: alignment({ x: 0, y: 0, fromStart: false }), child: requiredChild }),
  SizedBox: widget(SizedBox, {
    width: extent,
    height: extent,
    minWidth: number(),
    maxWidth: number(),
    minHeight: number(),
    maxHeight: number(),
    aspect: number(),
    child,
  }),
  DecoratedBox: widget(DecoratedBox, {
    color: color(),
    gradient,
    radius: number(0),
    borderColor: color(),
    borderWidth: number(1),
    shadow: shadows,
    padding: insets,
    child,
  }),
  Opacity: widget(Opacity, { opacity: number(1), child }),
  Clip: widget(Clip, { radius: number(0), child }),
  SafeArea: widget(SafeArea, { left: truth(true), top: truth(true), right: truth(true), bottom: truth(true), child }),
  Text: appText,
}
