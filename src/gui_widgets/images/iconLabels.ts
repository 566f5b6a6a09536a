import { assetPath, type IconSource, type SvgAssetRef, svgAssetOf } from '@/gui_widgets/images/svgAsset'
import { activeLanguage } from '@/l10n/languages'
import { useValue } from '@/platform/notifier'

type LabelText = () => string | undefined

/** What each icon says to people who do not see it, in the current language. Other packages add theirs at start. */
const iconLabelTable = new Map<string, LabelText>()

export function addIconLabels(labels: Iterable<readonly [SvgAssetRef, LabelText]>): void {
  for (const [asset, text] of labels) iconLabelTable.set(assetPath(asset), text)
}

/** The registered text of an icon; empty when it has none. */
export const textForKey = (icon: IconSource): string => iconLabelTable.get(assetPath(svgAssetOf(icon)))?.() ?? ''

/** A given label counts as it is, an empty one means none; without one the registered text speaks, in every language. */
export function useIconLabel(icon: IconSource, label?: string): string | undefined {
  useValue(activeLanguage)
  return (label ?? textForKey(icon)).trim() || undefined
}
