/*
 * Builds the text widgets of layouts: plain, counting, gradient and rich texts, and a countdown.
 * Each exported widget pairs a view with a table of readers, one for each prop; a reader gets the
 * whole argument map and a name, so it can also look at neighbouring arguments. The entries of a
 * rich text's lists are argument maps of their own, read with the same style and icon helpers.
 * Values that are absent or unusable end in a default, an empty text or undefined.
 */
import type { CSSProperties } from 'react'
import { CountText } from '@/gui_widgets/animated/CountText'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import {
  color,
  event,
  integer,
  integerOf,
  listOf,
  map,
  mapOf,
  number,
  oneOf,
  optionalOneOf,
  type Read,
  text,
  textAlign,
  textOf,
  truth,
  widget,
} from '@/remote_ui/widgets/arguments'
import { namedIconFor } from '@/remote_ui/widgets/namedIcons'
import { decoratedTextLook, spanStyle, type TextLook, textLook } from '@/remote_ui/widgets/textLook'
import type { Arguments } from '@/remote_ui/widgets/types'
import {
  Countdown,
  countdownFormats,
  GradientText,
  lineStyle,
  type RichSpan,
  RichText,
  Text,
  type TextMark,
} from '@/remote_ui/widgets/views/texts'

const fitMode = optionalOneOf(['clip', 'fit', 'slide'])
const overflow = optionalOneOf(['ellipsis', 'clip', 'fade', 'visible'])

export const appText = widget(Text, {
  text: text(''),
  look: decoratedTextLook,
  // A fitted text stands in the middle unless it says otherwise.
  align: (args, name) => (args[name] === undefined && fitMode(args, 'fit') ? 'center' : textAlign(args, name)),
  maxLines: integer(),
  fit: fitMode,
  minFontSize: number(1),
  overflow,
  semanticLabel: text(),
})

interface AppCountTextProps {
  text: string
  from: number
  steps: number
  delayMs: number
  stepMs: number
  look: TextLook
  align: CSSProperties['textAlign']
  maxLines: number | undefined
}
/**
 * Browsers clamp lines only in a vertical -webkit-box with hidden overflow, so a line limit
 * switches the display. That part is spread last and wins over the styles before it.
 */
const AppCountText = ({ look, align, maxLines, ...count }: AppCountTextProps) => (
  <CountText
    {...count}
    className={look.className}
    style={{
      ...look.style,
      ...lineStyle(align, maxLines),
      ...(maxLines === undefined
        ? { display: 'block' }
        : { display: '-webkit-box', WebkitBoxOrient: 'vertical', overflow: 'hidden' }),
    }}
  />
)

export const appCountText = widget(AppCountText, {
  text: text(''),
  from: integer(0),
  steps: integer(1),
  delayMs: integer(0),
  stepMs: integer(0),
  look: decoratedTextLook,
  align: textAlign,
  maxLines: integer(),
})

/** color0 and color1 of the widget itself, from left to right. */
export const twoColourGradient: Read<string> = (args) => {
  // The two colours are read by fixed names, not by the prop's own name. Each falls back alone, so
  // a layout may give just one of them.
  const [from, to] = [color('#b06eff')(args, 'color0'), color('#ff6fd8')(args, 'color1')]
  return `linear-gradient(to right, ${from}, ${to})`
}

export const gradientText = widget(GradientText, {
  text: text(''),
  look: textLook,
  align: textAlign,
  gradient: twoColourGradient,
})

// Rich text

const read = { color: color(), size: number(24), width: number(), height: number(), pad: number(0) }

/** An icon inside a line: a vector picture by its path, or one of the named ones. */
function inlineIcon(args: Arguments) {
  const own = mapOf(args.icon)
  const path = textOf(own?.path) ?? ''
  const name = textOf(args.iconName)
  // An empty path counts as no path. A real path wins over iconName, and null tells the callers
  // that the entry has no icon.
  if (path === '' && name === undefined) return null
  const asset = path === '' ? namedIconFor(name ?? '') : { path, package: textOf(own?.package) ?? '' }
  // Width and height fall back to it separately: size 24 with width 30 gives 30 by 24.
  const size = read.size(args, 'size')
  return (
    <span
      style={{
        display: 'inline-flex',
        verticalAlign: 'middle',
        paddingLeft: read.pad(args, 'padLeft'),
        paddingRight: read.pad(args, 'padRight'),
      }}
    >
      <AppIcon
        icon={asset}
        width={read.width(args, 'width') ?? size}
        height={read.height(args, 'height') ?? size}
        color={read.color(args, 'color')}
        label={path === '' ? '' : textOf(own?.label)}
      />
    </span>
  )
}

/**
 * An entry with an icon becomes the icon alone, and its text and style are dropped. An entry that
 * is no map turns into an empty text, so the other entries keep their positions.
 */
const richSpans: Read<RichSpan[]> = (args, name) => {
  const spans = listOf(args[name]).map((item): RichSpan => {
    const span = mapOf(item) ?? {}
    const icon = inlineIcon(span)
    return icon ? { icon } : { text: textOf(span.text) ?? '', style: spanStyle(span) }
  })
  return spans.length > 0 ? spans : [{ text: textOf(args.text) ?? '', style: undefined }]
}

/**
 * Unlike a span, a mark keeps its style and its icon side by side.
 */
const marks: Read<TextMark[]> = (args, name) =>
  listOf(args[name]).map((item) => {
    const mark = mapOf(item) ?? {}
    return { token: textOf(mark.token) ?? '', style: spanStyle(mark), icon: inlineIcon(mark) }
  })

export const appRichText = widget(RichText, {
  spans: richSpans,
  marks,
  // Only inherit: false drops the theme's class; then nothing but the styles that the layout names
  // is set.
  look: (args) =>
    truth(true)(args, 'inherit') ? decoratedTextLook(args, '') : { className: '', style: spanStyle(args) ?? {} },
  align: textAlign,
  maxLines: integer(),
  overflow,
})

// Countdown

/** Whole numbers below this are seconds since 1970, above it milliseconds. */
const leastMilliseconds = 1e11

/**
 * Takes a whole number or a date text. 1700000000 is below the limit and becomes 1700000000000,
 * which given directly stays as it is. A text that cannot be parsed gives NaN, and so undefined.
 */
const moment: Read<number | undefined> = (args, name) => {
  const whole = integerOf(args[name])
  const time =
    whole === undefined ? Date.parse(textOf(args[name]) ?? '') : whole < leastMilliseconds ? whole * 1000 : whole
  return Number.isFinite(time) ? time : undefined
}

export const appCountdown = widget(Countdown, {
  target: moment,
  format: oneOf(countdownFormats, 'hms'),
  labels: map({ days: text(''), hours: text(''), minutes: text(''), seconds: text('') }),
  separator: text(':'),
  expiredText: text(''),
  onExpired: event,
  look: decoratedTextLook,
  align: textAlign,
  maxLines: integer(),
})
