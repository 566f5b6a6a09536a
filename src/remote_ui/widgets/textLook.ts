import type { CSSProperties } from 'react'
import { fontWeight } from '@/gui_widgets/animated/fontWeight'
import { rem, type TextStyleName } from '@/gui_widgets/theme/textStyles'
import { color, integer, mapOf, number, type Read, text, truth } from '@/remote_ui/widgets/arguments'
import type { Arguments } from '@/remote_ui/widgets/types'

/** How a text looks: a style of the theme, and what the layout changes about it. */
export interface TextLook {
  className: string
  style: CSSProperties
}

/** The theme's text styles by the names that layouts use. */
const roles: Readonly<Record<string, TextStyleName>> = {
  displayLarge: 'textStyle01',
  displayMedium: 'textStyle02',
  displaySmall: 'textStyle03',
  headlineLarge: 'textStyle04',
  headlineMedium: 'textStyle05',
  headlineSmall: 'textStyle06',
  titleLarge: 'textStyle07',
  titleMedium: 'textStyle08',
  titleSmall: 'textStyle09',
  bodyLarge: 'textStyle10',
  bodyMedium: 'textStyle11',
  bodySmall: 'textStyle12',
  labelLarge: 'textStyle13',
  labelMedium: 'textStyle14',
  labelSmall: 'textStyle15',
}

export const themeTextStyleFor = (role: string | undefined): TextStyleName =>
  (role && Object.hasOwn(roles, role) && roles[role]) || 'textStyle11'

const read = {
  text: text(),
  size: number(),
  weight: integer(),
  color: color(),
  letterSpacing: number(),
  lineHeight: number(),
  fontFamily: text(),
  italic: truth(false),
  underline: truth(false),
  lineThrough: truth(false),
  shade: color('#000'),
  distance: number(0),
}

const textSize = (value: number | undefined) => (value === undefined ? undefined : rem(value))
const px = (value: number | undefined) => (value === undefined ? undefined : `${value}px`)

/** Shadows behind texts and boxes, from one map or a list of them. A map that names nothing casts none. */
export const shadows: Read<string | undefined> = (args, name) => {
  const given = args[name]
  const maps = Array.isArray(given) ? given.map(mapOf) : [mapOf(given)]
  const list = maps
    .filter((map) => map !== undefined)
    .filter((map) => ['color', 'dx', 'dy', 'blur'].some((key) => map[key] !== undefined && map[key] !== null))
    .map((map) => {
      const [dx, dy, blur] = ['dx', 'dy', 'blur'].map((key) => read.distance(map, key))
      return `${dx}px ${dy}px ${blur}px ${read.shade(map, 'color')}`
    })
  return list.join(', ') || undefined
}

const ownStyle = (args: Arguments): CSSProperties => ({
  fontSize: textSize(read.size(args, 'size')),
  fontWeight: fontWeight(read.weight(args, 'weight')),
  letterSpacing: px(read.letterSpacing(args, 'letterSpacing')),
  lineHeight: read.lineHeight(args, 'lineHeight'),
  fontFamily: read.fontFamily(args, 'fontFamily'),
  fontStyle: read.italic(args, 'italic') ? 'italic' : undefined,
})

const lines = (args: Arguments): string | undefined =>
  [read.underline(args, 'underline') && 'underline', read.lineThrough(args, 'lineThrough') && 'line-through']
    .filter(Boolean)
    .join(' ') || undefined

/** style, size, weight, letterSpacing, lineHeight, fontFamily, italic, shadow of the widget itself. */
export const textLook: Read<TextLook> = (args) => ({
  className: themeTextStyleFor(read.text(args, 'style')),
  style: { ...ownStyle(args), textShadow: shadows(args, 'shadow') },
})

/** The same with color, underline and lineThrough. */
export const decoratedTextLook: Read<TextLook> = (args) => {
  const { className, style } = textLook(args, '')
  return { className, style: { ...style, color: read.color(args, 'color'), textDecorationLine: lines(args) } }
}

/** A span or mark inside a rich text: only what it names; the rest comes from the text around it. */
export const spanStyle = (args: Arguments): CSSProperties | undefined => {
  const style = { ...ownStyle(args), color: read.color(args, 'color'), textDecorationLine: lines(args) }
  return Object.values(style).some((value) => value !== undefined) ? style : undefined
}
