import type { JsonObject } from '@/app/json'
import { logError, logWarning } from '@/app/logging/log'
import { generalErrorText } from '@/gui_widgets/popups/messages'
import { showOverlayToast } from '@/gui_widgets/popups/notices'
import { readPackageContent } from '@/remote_ui/packages/surfaces'
import type { ActionHandlers } from '@/remote_ui/view/RemoteSurfaceView'

/** A tile of the home that opens sections and templates out of the content of a package. */
export interface ContentTile<Content, Section, Template> {
  /** Its events are "<prefix>Section" and "<prefix>Template". */
  readonly prefix: string
  /** The package whose content it reads. */
  readonly package: string
  /** Reads the tile's list out of the content; throws when it is not there. */
  parse(content: JsonObject): Content
  findSection(content: Content, id: string): Section | undefined
  findTemplate(content: Content, ref: string): { template: Template; section: Section } | undefined
  /** Whether a tap may open something now. */
  isAllowed(): boolean
  /** Runs before something opens. */
  before?(): void
  openSection(content: Content, section: Section): void
  openTemplate(content: Content, template: Template, section: Section): void
}

/** The actions that a tile answers. A tile whose content cannot be read says so and opens nothing. */
export function contentTileActions<C, S, T>(tile: ContentTile<C, S, T>): ActionHandlers {
  const { prefix } = tile
  const load = async (): Promise<C | null> => {
    if (!tile.isAllowed()) return null
    try {
      return tile.parse(await readPackageContent(tile.package))
    } catch (error) {
      logError(`rfw home could not read the ${tile.package} content; the tile opens nothing`, error)
      showOverlayToast(generalErrorText(), { type: 'error' })
      return null
    }
  }
  return {
    [`${prefix}Section`]: async ({ section: id }) => {
      const content = await load()
      if (content === null) return
      const section = typeof id === 'string' ? tile.findSection(content, id) : undefined
      if (section === undefined) return logWarning(`rfw home fired ${prefix}Section with unknown section "${id}"`)
      tile.before?.()
      tile.openSection(content, section)
    },
    [`${prefix}Template`]: async ({ ref }) => {
      const content = await load()
      if (content === null) return
      const found = typeof ref === 'string' ? tile.findTemplate(content, ref) : undefined
      if (!found) return logWarning(`rfw home fired ${prefix}Template with unknown ref "${ref}"`)
      tile.before?.()
      tile.openTemplate(content, found.template, found.section)
    },
  }
}
