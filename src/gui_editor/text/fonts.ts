import { platform } from '@/app/environment'
import { logError } from '@/app/logging/log'
import { Fonts } from '@/engine/text/fonts'

let fonts: Fonts | undefined

const pageFonts = (): Fonts => {
  fonts ??= new Fonts(
    document.fonts,
    async (path) => (await platform().files.read(path)) as Uint8Array<ArrayBuffer>,
    (family, error) => logError(`Error loading text overlay font: ${family}`, error),
  )
  return fonts
}

/** Loads a family of the text tools once. Where it fails, its texts stand in the fallback fonts. */
export const loadOnceByKey = (family: string): Promise<void> => pageFonts().load(family)

/** Everything that a text needs to be drawn in a family. */
export const loadFontsFor = (text: string, family: string | null): Promise<void> => pageFonts().loadFor(text, family)
