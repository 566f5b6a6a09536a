import { isJsonObject, type JsonObject } from '@/app/json'
import { loadContentJson } from '@/content/contentFiles'
import { type Script, writerOf } from '@/engine/text/scripts'
import { parseLocalizedText, resolveLanguageCode } from '@/l10n/localizedText'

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
    // Only those with colours have a title: fonts are called the same everywhere.
    displayName: resolveLanguageCode(parseLocalizedText(json.title)) || (textOf(values.Fontname) ?? name),
    primaryColour: textOf(values.PrimaryColour),
    outlineColour: textOf(values.OutlineColour),
  }
}

/** What a style makes of a text: families that lack its letters share the font that writes them. */
export const lookOf = (script: Script | null, { name, primaryColour, outlineColour }: TextStylePreset): string =>
  [script ? writerOf(script, name) : name, primaryColour, outlineColour].join()

/** Without those that would look like an earlier one. */
export function differentIn(script: Script | null, presets: readonly TextStylePreset[]): TextStylePreset[] {
  const looks = presets.map((preset) => lookOf(script, preset))
  return presets.filter((_, at) => looks.indexOf(looks[at]!) === at)
}
