import type { StyleSection } from '@/funnel_stylmo/looks/catalogue'
import { useTexts } from '@/l10n/useTexts'

/** What the sections of the catalogues are called: by the app where it has a word, else by the catalogue itself. */
export function useSectionNames(): (section: Pick<StyleSection, 'key' | 'title'>) => string {
  const texts = useTexts('stylmo')
  const { volume, length, eyes, lips } = useTexts('common')
  const names: Readonly<Record<string, string>> = {
    style: texts.hairstyleLabel,
    color: texts.hairColor,
    hairplus: texts.hairPlus,
    bangs: texts.bangsLabel,
    volume,
    length,
    classic: texts.classicLabel,
    bold: texts.boldLabel,
    glam: texts.glamLabel,
    pastel: texts.pastelLabel,
    art: texts.nailArtLabel,
    casual: texts.casualLabel,
    formal: texts.formalLabel,
    street: texts.streetLabel,
    elegant: texts.elegantLabel,
    cozy: texts.cozyLabel,
    natural: texts.naturalLabel,
    eyes,
    lips,
  }
  return ({ key, title }) => (title !== key && title) || names[key] || key
}
