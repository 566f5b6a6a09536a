import type { JsonObject } from '@/app/json'
import { logError } from '@/app/logging/log'
import { readPackageContent } from '@/remote_ui/packages/surfaces'

export const loadAiVideoFilterContent = (): Promise<JsonObject> => readPackageContent('aivideofilter')

/** How the parts of the avatars content are read; each throws when its part is not there. */
export interface AvatarsReaders<Templates, Item, Chip, Banner extends { key: string }> {
  templates: (content: JsonObject) => Templates
  /** The items of the first section of the "home" list. */
  home: (content: JsonObject) => readonly Item[]
  chips: (content: JsonObject) => readonly Chip[]
  banners: (content: JsonObject) => readonly Banner[]
}

export interface AvatarsContent<Templates, Item, Chip, Banner> {
  readonly state: 'ready' | 'failed'
  readonly templates: Templates | null
  readonly homeItems: readonly Item[]
  readonly chips: readonly Chip[]
  readonly banners: readonly Banner[]
}

interface AvatarsOptions {
  includeHome?: boolean
  includeChips?: boolean
  bannerKeys?: ReadonlySet<string>
}

/**
 * Loads what a page shows of the avatars content; `name` is the page's name in the log. Only the templates are needed:
 * another part that cannot be read costs that part.
 */
export async function loadAvatarsContent<T, I, C, B extends { key: string }>(
  read: AvatarsReaders<T, I, C, B>,
  name: string,
  { includeHome = false, includeChips = false, bannerKeys = new Set() }: AvatarsOptions = {},
): Promise<AvatarsContent<T, I, C, B>> {
  const content = readPackageContent('avatars')
  async function part<V>(
    wanted: boolean,
    of: (content: JsonObject) => readonly V[],
    loss: string,
  ): Promise<readonly V[]> {
    if (!wanted) return []
    try {
      return of(await content)
    } catch (error) {
      logError(`${name} could not read its ${loss}`, error)
      return []
    }
  }
  const homeItems = await part(includeHome, read.home, '"home" list; it shows no hero')
  const chips = await part(includeChips, read.chips, 'filter chips; it shows none')
  const banners = await part(bannerKeys.size > 0, read.banners, '"banners" list; it shows no banner')
  try {
    const templates = read.templates(await content)
    const asked = banners.filter((banner) => bannerKeys.has(banner.key))
    return { state: 'ready', templates, homeItems, chips, banners: asked }
  } catch (error) {
    logError(`${name} could not read its content; it shows no template`, error)
    return { state: 'failed', templates: null, homeItems, chips, banners: [] }
  }
}
