import { platform } from '@/app/environment'
import { toolMenuIconFor } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import { leadsSomewhere } from '@/app/routing/doors'
import type { PageId } from '@/app/routing/pageId'
import type { RouteArguments } from '@/app/routing/pages'
import type { SvgAssetRef } from '@/gui_widgets/images/svgAsset'
import { editorWithTool } from '@/home/quickEdit'
import type { textsOf } from '@/l10n/useTexts'
import type { OnboardingVariant } from '@/remote_ui/popups/popupTexts'

/** A clip, or the same picture before and after. */
export type TileMedia = string | readonly [before: string, after: string]

export const homeVideo = (name: string): string => `assets/home/videos/${name}.mp4`
export const homePicture = (name: string): string => `assets/home/${name}.png`
const pair = (name: string): TileMedia => [homePicture(`${name}before`), homePicture(`${name}after`)]

/** Something to tap: an example, and the tool or the page that makes such a thing. */
export interface HomeTile {
  readonly media: TileMedia
  readonly opens: JobKind | readonly [page: PageId, args?: RouteArguments]
}

type Texts<M extends 'common' | 'app'> = keyof ReturnType<typeof textsOf<M>>
type CommonName = {
  [K in Texts<'common'>]: ReturnType<typeof textsOf<'common'>>[K] extends string ? K : never
}[Texts<'common'>]
type FeatureName = CommonName | 'littleFigures' | 'futureChild' | 'ageChanger'

interface SectionTexts {
  readonly title: CommonName
  readonly description: Texts<'app'>
}

/** A row of small examples, each with its tool. */
export interface ToolRow extends SectionTexts {
  readonly kind: 'tools'
  readonly tiles: readonly HomeTile[]
  /** Width and height of a tile; wide layouts take twice as much. */
  readonly tile: readonly [width: number, height: number]
}

/** One large example. On wide screens two of these share a row. */
export interface FeatureCard extends SectionTexts {
  readonly kind: 'card'
  readonly tile: HomeTile
  readonly icon: SvgAssetRef
}

export type HomeSectionSpec = ToolRow | FeatureCard | { readonly kind: 'featured' } | { readonly kind: 'autoTools' }

const edit = (tool: JobKind, media: TileMedia): HomeTile => ({ media, opens: tool })
const opens = (page: PageId, media: TileMedia, args?: RouteArguments): HomeTile => ({ media, opens: [page, args] })

/** The section of avatars for Christmas, Halloween and the like. */
const seasons = { avatar_category: 'seasons' }

export const homeSections = {
  eraser: {
    kind: 'tools',
    title: 'eraser',
    description: 'deleteTextsEraseObjectsCutObjectsChangeBackgrounds',
    tile: [125, 152],
    tiles: [
      edit('eraser', homeVideo('eraser1')),
      edit('textEraser', homeVideo('eraser2')),
      edit('cut', homeVideo('eraser3')),
      edit('move', homeVideo('move')),
      edit('addText', homeVideo('addtext')),
      edit('colorize', homeVideo('colorize')),
    ],
  },
  beauty: {
    kind: 'tools',
    title: 'beauty',
    description: 'lightUpAndReshapeYourFace',
    tile: [120, 180],
    tiles: [
      edit('makeUp', homeVideo('beauty1')),
      edit('beautify', pair('beauty2')),
      edit('lighting', homeVideo('beauty3')),
      edit('sculpt', homeVideo('facesculpt')),
      edit('eye', homeVideo('eyes')),
      edit('teethWhiten', homeVideo('teeth')),
    ],
  },
  aiTools: {
    kind: 'tools',
    title: 'aiTools',
    description: 'changeYourImagesWithThePowerOfAi',
    tile: [125, 152],
    tiles: [
      edit('skyPaint', homeVideo('aitools1')),
      edit('glass', homeVideo('aitools2')),
      edit('eye', pair('aitools3')),
      edit('dress', homeVideo('dress')),
      edit('geometry', homeVideo('expand')),
      edit('alter', homeVideo('alter')),
      edit('enhance', homeVideo('hdresolution')),
    ],
  },
  aiCreate: {
    kind: 'card',
    title: 'aiCreate',
    description: 'generateAmazingImagesFromTextWithAi',
    icon: { path: 'assets/icons/imgGenAppBar.svg', package: 'funnel_aicreate' },
    tile: opens('page_init_img_gen', homeVideo('1')),
  },
  aiPhoto: {
    kind: 'card',
    title: 'aiPhoto',
    description: 'createAvatarsOfYourself',
    icon: { path: 'assets/icons/headshotAppBar.svg', package: 'funnel_avatars' },
    tile: opens('page_init_avatars', homePicture('2')),
  },
  autoTools: { kind: 'autoTools' },
  newFeatured: { kind: 'featured' },
} as const satisfies Record<string, HomeSectionSpec>

export type HomeSection = keyof typeof homeSections

/** What comes first depends on what brought the person here. */
const sectionOrders: Readonly<Record<OnboardingVariant, readonly HomeSection[]>> = {
  editor: ['eraser', 'autoTools', 'newFeatured', 'beauty', 'aiTools', 'aiCreate', 'aiPhoto'],
  avatar: ['newFeatured', 'aiPhoto', 'aiCreate', 'beauty', 'eraser', 'aiTools', 'autoTools'],
  beauty: ['beauty', 'aiTools', 'autoTools', 'newFeatured', 'eraser', 'aiCreate', 'aiPhoto'],
  organic: ['autoTools', 'eraser', 'newFeatured', 'beauty', 'aiTools', 'aiCreate', 'aiPhoto'],
}

/** The rows of the section area. Where there is room a large card waits for the next one, and both share its place. */
export function sectionRows(variant: OnboardingVariant, pairs: boolean): readonly (readonly HomeSection[])[] {
  const rows: HomeSection[][] = []
  let held: HomeSection | undefined
  for (const section of sectionOrders[variant]) {
    if (!pairs || homeSections[section].kind !== 'card') rows.push([section])
    else if (held) {
      rows.push([held, section])
      held = undefined
    } else held = section
  }
  return held ? [...rows, [held]] : rows
}

/** The newest features, each with its clip. */
export const featuredTiles: readonly (HomeTile & { readonly label: FeatureName })[] = [
  { ...opens('page_init_avatars', homeVideo('christmasPortrait'), seasons), label: 'christmasFilters' },
  { ...opens('page_init_avatars', homeVideo('halloweenfeatured'), seasons), label: 'halloweenFilters' },
  { ...opens('page_init_little_figures', homeVideo('littleFiguresPortrait')), label: 'littleFigures' },
  { ...opens('page_init_child_maker', homeVideo('futureChildPortrait')), label: 'futureChild' },
  { ...opens('page_faceswap', homeVideo('faceswapPortrait')), label: 'faceSwap' },
  { ...opens('page_init_age_changer', homeVideo('ageChangerPortrait')), label: 'ageChanger' },
  { ...opens('page_parallax', homeVideo('parallaxPortrait')), label: 'parallax' },
]

/** What stands large at the top of the page on phones. */
export const headerTiles: readonly (HomeTile & { readonly title: CommonName })[] = [
  { ...opens('page_init_aivideofilter', homeVideo('ai_edit')), title: 'aiVideo' },
  { ...edit('eraser', pair('header1')), title: 'eraser' },
  { ...opens('page_init_avatars', pair('header2')), title: 'aiPhoto' },
  { ...edit('cut', pair('header3')), title: 'backgroundEraser' },
]

/** Tools that do one thing to one photo, without the editor. */
export const autoToolTiles = [
  { action: 'autoEnhance', title: 'autoEnhance', media: homeVideo('autoEnhancePortrait') },
  { action: 'restoreOld', title: 'restoreOldPhotos', media: homeVideo('restoreoldlandscape') },
  { action: 'autoBackground', title: 'removeBackground', media: homeVideo('autoBackgroundPortrait') },
] as const

/** Examples whose files are not shipped leave no hole: their tiles are not there at all. */
export const withMedia = <T extends { readonly media: TileMedia }>(tiles: readonly T[]): readonly T[] =>
  tiles.filter(({ media }) => [media].flat().every((path) => platform().files.bundled(path)))

/** The tiles that have something to show and to open. */
export const openTiles = <T extends HomeTile>(tiles: readonly T[]): readonly T[] =>
  withMedia(tiles).filter(({ opens }) => (typeof opens === 'string' ? editorWithTool(opens) : leadsSomewhere(opens)))

export const toolIconOf = ({ opens }: HomeTile): SvgAssetRef | null =>
  typeof opens === 'string' ? toolMenuIconFor(opens) : null
