/*
 * Shows what the current avatar project has made, with styles to continue from, on portrait
 * layouts; other layouts get AvatarStudio with the same category and template. The local choice
 * and the catalogue sections go through placeOf, which yields the section and item that the chips,
 * the strip, the style bar and the empty state share. RemoteSurfaceView arranges these parts as
 * slots.
 */
import { useEffect, useState } from 'react'
import { logScreenView } from '@/app/logging/analytics'
import { usePortraitLayout, useScreenMetrics } from '@/app/screen'
import { logItemPick } from '@/catalogue/openItem'
import { ChipStrip } from '@/catalogue/strips/ChipStrip'
import { TemplateStrip } from '@/catalogue/strips/TemplateStrip'
import { placeOf, type TemplateChoice } from '@/catalogue/templateChoice'
import { AvatarResults, useAvatarResults } from '@/features/portrait/avatars/AvatarResults'
import { AvatarStudio } from '@/features/portrait/avatars/AvatarStudio'
import { changeAvatarPhoto, useAvatarProject } from '@/features/portrait/avatars/avatarProject'
import { useAvatarCatalogue } from '@/features/portrait/avatars/browse'
import { StyleBar } from '@/features/portrait/avatars/StyleBar'
import { FeaturePageScaffold } from '@/gui_widgets/bars/scaffolds'
import { withAlpha } from '@/gui_widgets/theme/color'
import { useColorScheme } from '@/gui_widgets/theme/theme'
import { useTexts } from '@/l10n/useTexts'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'

export interface ResultsArguments {
  selectedCategory?: string
  /** The style that brought the person here; it is chosen. */
  template?: string
  /**
   * Just the value true makes the page ask for a photo as soon as it opens.
   */
  _requiresGesture?: boolean
}

/** What a project's photos have become, and the styles to go on with. Wide screens show it in the studio. */
export const AvatarResultsPage = (args: ResultsArguments) =>
  usePortraitLayout() ? (
    <ResultsPage {...args} />
  ) : (
    <AvatarStudio avatar_category={args.selectedCategory} template={args.template} />
  )

/**
 * A component of its own, so its hooks run only in the portrait layout. When the layout changes it
 * unmounts: its choice is lost and the studio starts again from the arguments.
 */
function ResultsPage({ selectedCategory = '', template, _requiresGesture: asksForPhotos }: ResultsArguments) {
  const common = useTexts('common')
  const colors = useColorScheme()
  const { usableWidth, usableHeight } = useScreenMetrics()
  const project = useAvatarProject()
  const shown = useAvatarResults(project)
  const { current, results } = shown

  const { content } = useAvatarCatalogue('Avatars result', {})
  // Empty sections are dropped before anything is counted, so the chips and placeOf use the same
  // indexes.
  const sections = (content.sections ?? []).filter(({ mediaItems }) => mediaItems.length > 0)
  const [choice, choose] = useState<TemplateChoice>({ template })
  const wanted = sections.find(({ name }) => name.toLowerCase() === selectedCategory.toLowerCase())
  // A section in the choice wins over the requested category. At first the choice holds only the
  // template, so the category applies; after a tap on the chip "Retro" the choice is just that
  // section, and both the category and the first template are out.
  const { index, items, place } = placeOf({ section: wanted?.name, ...choice }, sections)
  const [section, item] = [sections[index], items[place]]
  const changePhoto = () => void changeAvatarPhoto()

  // biome-ignore lint/correctness/useExhaustiveDependencies: what the page was opened for happens once
  useEffect(() => {
    logScreenView('ps_result')
    if (asksForPhotos === true) changePhoto()
  }, [])

  // Keeps the section's name and the item's path instead of its position, which placeOf works out
  // anew on each render. An index outside the strip changes nothing.
  const select = (next: number) => {
    const chosen = items[next]
    if (!chosen || !section) return
    logItemPick('avatars', chosen, section)
    choose({ section: section.name, template: chosen.filePath })
  }
  // Until there is a result the photo itself fills the page.
  const badge = shown.count > 0 || project?.source2 ? project : null
  // With several results a report leaves the page open, otherwise it closes. As for the layout, a
  // usable area of 700 by 500 sets beside, while 390 by 844 does not.
  return (
    <FeaturePageScaffold
      title={common.aiPhoto}
      backIcon="back_arrow"
      feature="avatar"
      media={{ feature: 'avatar', path: current, onReported: results.length > 1 ? () => {} : 'close' }}
      onProjects={changePhoto}
      scrolls={false}
    >
      <RemoteSurfaceView
        package="avatars"
        page="result"
        data={{
          page: {
            source: badge?.source ?? '',
            source2: badge?.source2 ?? '',
            badgeRing: withAlpha(colors.white, 0.5),
            // A phone on its side has no room below the results.
            beside: usableHeight < 560 && usableWidth > usableHeight,
          },
        }}
        slots={{
          // Without an item the empty state asks for a style first; with one it asks for the
          // photo.
          carousel: () => <AvatarResults project={project} shown={shown} portrait style={item} />,
          chips: () => (
            <ChipStrip
              page="sections"
              sections={sections}
              selected={index}
              onSelect={(next) => choose({ section: sections[next]?.name })}
            />
          ),
          strip: () => (
            <>
              <TemplateStrip items={items} selected={place} onSelect={select} />
              <StyleBar style={section && item ? { item, section } : null} project={project} />
            </>
          ),
        }}
        actions={{ projects: changePhoto }}
      />
    </FeaturePageScaffold>
  )
}
