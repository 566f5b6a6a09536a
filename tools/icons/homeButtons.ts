// The pictures of the home's feature buttons: 170 by 180, the upper quarter is left to the label.
import { rect, sparkle } from './glyph'

/**
 * The tones are read by position, because the art functions destructure them as light, middle and
 * deep. Swapping two entries recolours a picture without any type error.
 */
interface Hue {
  /** Background from top to bottom. */
  ground: [string, string]
  /** Three tones of the object, from light to deep. */
  tones: [string, string, string]
}

/**
 * Returns bare SVG elements without a wrapper; buttonSvg lays them over the background. It gets
 * the tones but not the theme, so the dark and the light file carry the same drawing.
 */
type Art = (tones: Hue['tones']) => string

/**
 * `more` is raw attribute text that goes into the tag as it is, so it has to bring its own names
 * and quotes, as in opacity=".6".
 */
const shape = (d: string, fill: string, more = '') => `<path d="${d}" fill="${fill}"${more ? ` ${more}` : ''}/>`
const disc = (x: number, y: number, r: number, fill: string, more = '') =>
  `<circle cx="${x}" cy="${y}" r="${r}" fill="${fill}" ${more}/>`
/**
 * The explicit fill="none" matters: SVG fills paths black by default, which would close and fill
 * an open line such as the hanger.
 */
const stroke = (d: string, color: string, width: number) =>
  `<path d="${d}" fill="none" stroke="${color}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`
/**
 * Positive degrees turn clockwise, since y grows downwards. The body keeps its upright
 * coordinates, and a clip path used inside the group turns along with what it clips.
 */
const turned = (degrees: number, x: number, y: number, body: string) =>
  `<g transform="rotate(${degrees} ${x} ${y})">${body}</g>`

interface Person {
  skin: string
  hair: string
  shirt: string
  /** Long hair falls behind the shoulders. */
  long?: boolean
}

/**
 * `satisfies` checks the entries against Person but keeps the exact keys, so a misspelt people.xyz
 * fails to compile. A Record annotation would let it through.
 */
const people = {
  amber: { skin: '#f0b48a', hair: '#4a2c2a', shirt: '#ffd27a', long: true },
  umber: { skin: '#8d5a3c', hair: '#20161a', shirt: '#7fe0cf' },
  rose: { skin: '#f6cdb4', hair: '#c2553a', shirt: '#5b7cfa', long: true },
  olive: { skin: '#c98f63', hair: '#2a1f2d', shirt: '#f48fb1' },
} satisfies Record<string, Person>

/** Head and shoulders in soft shapes, lit from the upper left; `x` is the middle, `y` the chin, `s` the size. */
function bust({ skin, hair, shirt, long }: Person, x: number, y: number, s: number): string {
  // Painted back to front: long hair, shirt, neck, neck shadow, head, front hair, highlight. The
  // head is a disc of radius 14 around y -14, which puts the chin at 0, and the shoulders end at
  // 34. In a card of height h the scale is h / 82 and the chin sits at 0.62h, so the shoulders
  // reach 0.62h + 34h / 82, about 1.03h. That is past the lower edge, and the clip trims them
  // without a gap.
  return `<g transform="translate(${x} ${y}) scale(${s})">${long ? shape('M-17-20a17 17 0 0 1 34 0V9a5 5 0 0 1-5 5h-24a5 5 0 0 1-5-5z', hair) : ''}${shape('M-30 34C-28 17-15 8 0 8s28 9 30 26z', shirt)}${shape('M-6-4H6V9a6 6 0 0 1-12 0z', skin)}${shape('M-6 1q6 6 12 0v4q-6 5-12 0z', '#000', 'opacity=".12"')}${disc(0, -14, 14, skin)}${shape(long ? 'M-14.5-13C-14-27-6-31 1-31c9 0 14 7 14 18-8 0-14-4-17-10-2 5-6 9-12.5 10z' : 'M-15-14c-2-12 5-18 15-18 9 0 17 5 15 18-2-5-4-7-7-8-6 2-14 2-18 0-3 1-4 4-5 8z', hair)}${shape('M-14-14a14 14 0 0 1 9-13l-3 26a14 14 0 0 1-6-13z', '#fff', 'opacity=".14"')}</g>`
}

/**
 * Draws the four-pointed sparkle, not the ten-cornered star of glyph.ts. The stroke in the fill
 * colour rounds the tips and adds 1 unit all around.
 */
const star = (x: number, y: number, r: number, fill: string) =>
  shape(sparkle(x, y, r), fill, `stroke="${fill}" stroke-width="2" stroke-linejoin="round"`)

/** A picture card with a person on it. */
const card = (x: number, y: number, w: number, h: number, paper: string, ground: string, person: Person, id: string) =>
  `${shape(rect(x, y, w, h, 12), paper)}<clipPath id="${id}"><path d="${rect(x + 5, y + 5, w - 10, h - 10, 8)}"/></clipPath><g clip-path="url(#${id})">${shape(rect(x, y, w, h, 0.1), ground)}${bust(person, x + w / 2, y + h * 0.62, h / 82)}</g>`

/**
 * The pencil is built upright around x 124.5 and then turned by 40 degrees, so its tip points down
 * to the left. The wood starts at 148, 2 above the barrel's end at 150, to overlap its rounded
 * corners, and the lead shares the wood's tip at 163.
 */
const artEdit: Art = ([light, middle]) =>
  `${turned(-7, 80, 116, card(38, 66, 82, 92, '#fff', middle, people.amber, 'a'))}${turned(40, 124, 134, `${shape(rect(117, 92, 15, 58, 3), light)}${shape('M117 148h15l-7.5 15z', '#ffe2c2')}${shape('M122 157.5h5l-2.5 5.5z', '#20264a')}${shape(rect(117, 88, 15, 12, 4), '#ff7d8a')}`)}`
/**
 * Everything mirrors around x 85: the clips leave a gap from 82 to 88 for the cutting line, and
 * the dots at 33 and 137 are equally far away. The line runs from 66 to 162, 12 beyond the panel
 * at both ends.
 */
const artCut: Art = ([light, middle, deep]) =>
  `${shape(rect(26, 78, 118, 72, 16), deep)}${shape(rect(36, 88, 46, 52, 9), middle)}${shape(rect(88, 88, 46, 52, 9), light)}${stroke('M85 66v96', '#fff', 5)}${disc(85, 66, 8, '#fff')}${shape('M52 104v20l16-10z', '#fff')}${[33, 137].map((x) => disc(x, 114, 3, '#fff', 'opacity=".6"')).join('')}`
/**
 * The clip repeats the inner disc, so both must change together. The shoulders reach 126 + 34 *
 * 1.15 = 165 and are cut at 159. The sparkle comes after the group, otherwise the clip would
 * remove it.
 */
const artPortrait: Art = ([light, middle, deep]) =>
  `${disc(85, 116, 52, deep)}${disc(85, 116, 43, middle)}<clipPath id="a"><circle cx="85" cy="116" r="43"/></clipPath><g clip-path="url(#a)">${bust(people.rose, 85, 126, 1.15)}</g>${star(133, 82, 15, light)}`
/**
 * The window lies 7 inside the frame on all sides. Its background has nearly square corners
 * because the clip does the rounding, and the hills run below the window's edge at 153 so that no
 * gap shows.
 */
const artCreate: Art = ([light, middle, deep]) =>
  `${shape(rect(32, 68, 106, 92, 18), deep)}<clipPath id="a"><path d="${rect(39, 75, 92, 78, 13)}"/></clipPath><g clip-path="url(#a)">${shape(rect(39, 75, 92, 78, 0.1), middle)}${disc(104, 98, 13, '#fff3c9')}${shape('M30 156l32-42q6-7 12 0l38 46z', deep, 'opacity=".75"')}${shape('M70 160l28-30q6-6 12 0l28 30z', light)}</g>${star(136, 70, 17, '#fff')}${star(36, 152, 9, '#fff')}`
/**
 * The two halves meet at x 85, behind the middle of the person. The play triangle spans 80 to
 * 93.5, which puts its centre of mass at 84.5 and makes it look centred on the disc.
 */
const artVideo: Art = ([light, middle, deep]) =>
  `${turned(6, 85, 114, `${shape(rect(28, 70, 114, 84, 18), deep)}<clipPath id="a"><path d="${rect(35, 77, 100, 70, 13)}"/></clipPath><g clip-path="url(#a)">${shape(rect(35, 77, 50, 70, 0.1), middle)}${shape(rect(85, 77, 50, 70, 0.1), light)}${bust(people.umber, 85, 128, 1)}</g>${disc(85, 148, 17, '#fff')}${shape('M80 139.5v17l13.5-8.5z', deep)}`)}`
/**
 * Three cards fan out from back to front at -14, -4 and 7 degrees; the paint order makes the one
 * with the person lie on top.
 */
const artMotion: Art = ([light, middle, deep]) =>
  `${turned(-14, 60, 120, shape(rect(24, 76, 66, 78, 14), deep, 'opacity=".55"'))}${turned(-4, 75, 118, shape(rect(42, 72, 68, 82, 14), deep))}${turned(7, 100, 114, card(66, 66, 74, 90, '#fff', middle, people.olive, 'a'))}${stroke('M20 96h12M14 112h14M20 128h10', light, 5)}`
/**
 * The white page shows through as the gaps. The right tiles add up to the left one: 38 + 6 + 38 =
 * 82. The clip repeats the left tile's rectangle, so move them together.
 */
const artCollage: Art = ([light, middle, deep]) =>
  `${shape(rect(30, 66, 110, 96, 18), '#fff')}${shape(rect(37, 73, 50, 82, 10), middle)}${shape(rect(93, 73, 40, 38, 10), light)}${shape(rect(93, 117, 40, 38, 10), deep)}<clipPath id="a"><path d="${rect(37, 73, 50, 82, 10)}"/></clipPath><g clip-path="url(#a)">${bust(people.amber, 62, 124, 0.95)}</g>${disc(113, 92, 9, '#fff', 'opacity=".85"')}${shape('M97 152l12-15q4-4 8 0l14 15z', '#fff', 'opacity=".8"')}`
/**
 * The dark band has almost square corners and is as wide as the body, so it must stay between y 96
 * and 140, where the body's sides are straight. The lens is painted from the largest disc inwards.
 */
const artCamera: Art = ([light, middle, deep]) =>
  `${shape(rect(56, 66, 44, 24, 8), deep)}${shape(rect(24, 78, 122, 80, 18), middle)}${shape(rect(24, 98, 122, 30, 0.1), deep)}${disc(85, 116, 33, '#fff')}${disc(85, 116, 26, '#1c2340')}${disc(85, 116, 15, '#3d4a86')}${disc(78, 109, 6, '#fff', 'opacity=".75"')}${shape(rect(118, 84, 18, 9, 4), light)}${disc(38, 88, 5, '#ff7d8a')}`
/**
 * The hanger comes first so that the shirt covers the ends of its arms. The lighter shape retraces
 * the shirt's left sleeve and side, so a change to that outline has to be made in both paths.
 */
const artStyle: Art = ([light, middle, deep]) =>
  `${stroke('M85 82v-6a8 8 0 1 0-8-8', '#fff', 4.5)}${stroke('M85 82L46 104M85 82l39 22', '#fff', 4.5)}${shape('M66 92L42 103a7 7 0 0 0-4 9l8 18a5 5 0 0 0 7 2l7-3v27a8 8 0 0 0 8 8h34a8 8 0 0 0 8-8v-27l7 3a5 5 0 0 0 7-2l8-18a7 7 0 0 0-4-9l-24-11a20 20 0 0 1-38 0z', middle)}${shape('M60 129v27a8 8 0 0 0 8 8h10V108q-10-4-12-16L42 103a7 7 0 0 0-4 9l8 18a5 5 0 0 0 7 2z', light, 'opacity=".55"')}${star(122, 146, 13, deep)}`

/**
 * `dark` and `light` are file names without the extension, while the same keys in `hue` hold the
 * background from top to bottom. The tones are shared by both themes.
 */
interface Button {
  folder: string
  dark: string
  light: string
  hue: { dark: [string, string]; light: [string, string]; tones: Hue['tones'] }
  art: Art
}

/**
 * Paths are relative: 'funnel_collage' gives packages/funnel_collage/assets/icons, and an empty
 * owner drops the package part.
 */
const icons = (owner: string) => (owner ? `packages/${owner}/assets/icons` : 'assets/icons')
/**
 * Meant to be spread into a button: 'collage' gives collageDark and collageLight. Buttons with
 * another naming scheme set both names themselves.
 */
const pair = (name: string) => ({ dark: `${name}Dark`, light: `${name}Light` })

/**
 * Nine entries give eighteen files, dark before light, in this order. Folder and name together
 * form the path, so that combination has to stay unique.
 */
const buttons: Button[] = [
  {
    folder: icons('funnel_imageeditor'),
    ...pair('buttonHomeEdit'),
    hue: { dark: ['#17306e', '#2c5bd8'], light: ['#e3ecff', '#a9c4ff'], tones: ['#ffd166', '#7aa5ff', '#2747a8'] },
    art: artEdit,
  },
  {
    folder: icons('funnel_videoeditor'),
    ...pair('buttonHomeCutVideo'),
    hue: { dark: ['#40205f', '#8a3fc9'], light: ['#f3e6ff', '#d5b0fa'], tones: ['#ff9ecb', '#b57bf2', '#5a2a94'] },
    art: artCut,
  },
  {
    folder: icons('funnel_avatars'),
    ...pair('buttonHomeVisagio'),
    hue: { dark: ['#5c2238', '#d4566f'], light: ['#ffe8e6', '#ffbdb8'], tones: ['#ffe08a', '#ffb199', '#a83350'] },
    art: artPortrait,
  },
  {
    folder: icons('funnel_aicreate'),
    ...pair('buttonHomeAICreate'),
    hue: { dark: ['#0b3f4b', '#128e94'], light: ['#dcf7f3', '#96e3d8'], tones: ['#35c7b4', '#8fe3ef', '#0e5f78'] },
    art: artCreate,
  },
  {
    folder: icons('funnel_aivideofilter'),
    ...pair('buttonHomeAIVideo'),
    hue: { dark: ['#5b3410', '#d9822b'], light: ['#fff0db', '#ffd09a'], tones: ['#ff9a76', '#ffd27a', '#8a4713'] },
    art: artVideo,
  },
  {
    folder: icons(''),
    ...pair('buttonHomeAIFilters'),
    hue: { dark: ['#16244f', '#5468d6'], light: ['#e8eaff', '#bcc4ff'], tones: ['#ffffff', '#a8b3ff', '#35429a'] },
    art: artMotion,
  },
  {
    folder: icons('funnel_collage'),
    ...pair('collage'),
    hue: { dark: ['#184a2c', '#3fa668'], light: ['#e3f7e6', '#abe3b6'], tones: ['#ffc36b', '#8fdcb0', '#2f8f6b'] },
    art: artCollage,
  },
  {
    folder: 'packages/funnel_vintagecam/assets/home_button',
    dark: 'vintagecam_dark',
    light: 'vintagecam_light',
    hue: { dark: ['#4a3222', '#a8754a'], light: ['#f8ecdf', '#e7c7a2'], tones: ['#ffe6b8', '#e9c9a0', '#9c5c34'] },
    art: artCamera,
  },
  {
    folder: 'packages/funnel_stylmo/assets/home_button',
    dark: 'stylmo_dark',
    light: 'stylmo_light',
    hue: { dark: ['#5a1748', '#cc3f93'], light: ['#ffe4f2', '#ffb0d8'], tones: ['#ffd0e8', '#f77fbe', '#8e1f66'] },
    art: artStyle,
  },
]

/**
 * The gradient starts at the top left by default and ends at 30% of the width, so it leans
 * slightly. The id "ground" is taken here, and art must not use it again for a clip. The art comes
 * last, above the pale circle.
 */
function buttonSvg([top, bottom]: [string, string], art: string): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" width="170" height="180" viewBox="0 0 170 180"><defs><linearGradient id="ground" x2="0.3" y2="1"><stop stop-color="${top}"/><stop offset="1" stop-color="${bottom}"/></linearGradient></defs><path d="M0 0h170v180H0z" fill="url(#ground)"/><circle cx="26" cy="40" r="86" fill="#fff" opacity=".07"/>${art}</svg>\n`
}

/** Path and content of every button picture. */
export const homeButtons = (): [string, string][] =>
  buttons.flatMap(({ folder, dark, light, hue, art }): [string, string][] => [
    [`${folder}/${dark}.svg`, buttonSvg(hue.dark, art(hue.tones))],
    [`${folder}/${light}.svg`, buttonSvg(hue.light, art(hue.tones))],
  ])

/** Backgrounds of the wide bar's feature buttons, 200 by 40: a tint that both themes' texts can be read on. */
export const barBackgrounds = (): [string, string][] =>
  [
    ['buttonAvatarLandscapeBackground', '#ff7d8a', '#ffb199'],
    ['buttonEditLandscapeBackground', '#3b6bff', '#7aa5ff'],
    ['buttonAiCreateLandscapeBackground', '#12a594', '#35c7e0'],
  ].map(([name, from, to]) => [
    `assets/icons/${name}.svg`,
    `<svg xmlns="http://www.w3.org/2000/svg" width="200" height="40" viewBox="0 0 200 40"><defs><linearGradient id="g"><stop stop-color="${from}" stop-opacity=".22"/><stop offset="1" stop-color="${to}" stop-opacity=".62"/></linearGradient></defs><path d="M0 0h200v40H0z" fill="url(#g)"/><circle cx="178" cy="6" r="34" fill="#fff" opacity=".1"/></svg>\n`,
  ])
