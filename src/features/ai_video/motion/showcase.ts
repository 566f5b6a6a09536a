/*
 * Turns the `showcase` list of the content into groups of items, each with the place it leads to.
 * The shared parser supplies names, titles and media, while `after` and the actions are read from
 * the raw JSON beside it. Any broken rule is thrown as an error deep inside and caught once at the
 * top, where it is logged and the showcase becomes an empty list.
 */
import { isJsonObject, type JsonObject } from '@/app/json'
import { logError } from '@/app/logging/log'
import { type ContentData, type ContentSection, type MediaItem, parseContentFile } from '@/content/catalogue'

/** What the hub of the motion features shows between the templates: a hero, a row of AI videos, and banners. */
export interface ShowcaseGroup {
  readonly name: string
  readonly title?: ContentSection['title']
  readonly subtitle?: ContentSection['subtitle']
  /** The group of templates that a banner follows. */
  readonly after?: string
  readonly items: readonly ShowcaseItem[]
}

export interface ShowcaseItem {
  readonly id: string
  readonly item: MediaItem
  readonly destination: ShowcaseDestination
}

/**
 * Exactly one of the two shapes holds; `destinationOf` refuses an item that has both or neither.
 */
export type ShowcaseDestination =
  { readonly route: NonNullable<MediaItem['route']> } | { readonly action: ShowcaseAction; readonly params: JsonObject }

const actions = ['aiVideo', 'customMotion', 'pictureMotion', 'parallax', 'seeAll'] as const
export type ShowcaseAction = (typeof actions)[number]

/** The groups of templates, in the order of the page. */
const templateGroups = ['a', 'b', 'c', 'd']

/** Reads the showcase out of the content. A malformed one is reported and costs only itself. */
export function readMotionShowcase(content: JsonObject): readonly ShowcaseGroup[] {
  let list: ContentData
  try {
    list = parseContentFile(content, 'showcase')
  } catch {
    return [] // the reader has reported it
  }
  try {
    // The cast checks nothing. A wrong shape throws here or in `groupOf`, inside the `try`, so one
    // bad section empties the whole showcase.
    const { showcase } = content.lists as { showcase: { sections: JsonObject } }
    return list.sections.map((section) => groupOf(section, showcase.sections[section.name] as JsonObject))
  } catch (error) {
    logError('MotionContent: the "showcase" list is malformed; the home shows no hero, AI Video row or banner', error)
    return []
  }
}

function groupOf({ name, title, subtitle, mediaItems }: ContentSection, { after, data }: JsonObject): ShowcaseGroup {
  const isBanner = name !== 'hero' && name !== 'aiVideo'
  // The two conditions must agree: a "hero" with `after` is refused, and so is any other name
  // without it.
  if (isBanner !== (after !== undefined))
    throw new SyntaxError(
      `Showcase section "${name}": only a banner, and every banner, names the group it follows (\`after\`)`,
    )
  if (after !== undefined && !templateGroups.includes(after as string))
    throw new SyntaxError(
      `Showcase banner "${name}" follows an unknown group "${after}"; groups are [${templateGroups.join(', ')}]`,
    )
  if (isBanner && mediaItems.length !== 1)
    throw new SyntaxError(`Showcase banner "${name}" must hold one item, its video; it holds ${mediaItems.length}`)
  // `raw[index]` below belongs to `mediaItems[index]` only while both lists keep the same order
  // and the same entries, so the filter must drop just what the parser drops.
  const raw = Object.values((data ?? {}) as JsonObject).filter(isJsonObject)
  const items = mediaItems.map((item, index) => ({
    id: `${name}/${index}`,
    item,
    destination: destinationOf(name, item, raw[index]!.action),
  }))
  return { name, title, subtitle, after: after as string | undefined, items }
}

function destinationOf(group: string, { filePath, route }: MediaItem, action: unknown): ShowcaseDestination {
  const refuse = (why: string) => new SyntaxError(`Showcase item ${filePath} of "${group}" ${why}`)
  // True when both are missing and also when both are present.
  if ((route === undefined) === (action === undefined))
    throw refuse('must name one destination, a `route` or an `action`')
  if (route) return { route }
  // `{ id: 'parallax', depth: 2 }` becomes the action "parallax" with the params `{ depth: 2 }`.
  // An action that is no object leaves `id` undefined and is refused as "null".
  const { id, ...params } = isJsonObject(action) ? action : {}
  const known = actions.find((one) => one === id)
  if (!known) throw refuse(`names an unknown action "${id ?? null}"; actions are {${actions.join(', ')}}`)
  return { action: known, params }
}
