import { isJsonObject, type JsonObject } from '@/app/json'
import { loadContentJson } from '@/content/contentFiles'

/** A font with its colours, as the text tools offer it. */
export interface TextStylePreset {
  readonly id: number
  /** The font family. */
  readonly name: string
  readonly displayName: string
  readonly primaryColour?: string
  readonly outlineColour?: string
}

const textOf = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined)

export async function loadTextStyles(): Promise<TextStylePreset[]> {
  const { styles } = await loadContentJson('packages/gui_editor/assets/text_overlay/styles.json')
  return (Array.isArray(styles) ? styles : [])
    .filter(isJsonObject)
    .map(parseTextStyle)
    .toSorted((a, b) => a.id - b.id)
}

function parseTextStyle(json: JsonObject): TextStylePreset {
  const values = isJsonObject(json.values) ? json.values : {}
  const name = textOf(json.name) ?? ''
  return {
    id: typeof json.id === 'number' ? json.id : 0,
    name,
    displayName: textOf(values.Fontname) ?? name,
    primaryColour: textOf(values.PrimaryColour),
    outlineColour: textOf(values.OutlineColour),
  }
}
