import { useDeferredValue } from 'react'
import { usePortraitLayout, useScreenMetrics } from '@/app/screen'
import { AutoToolsSection } from '@/home/blocks/AutoToolsSection'
import { FeatureCardSection } from '@/home/blocks/FeatureCardSection'
import { FeaturedSection } from '@/home/blocks/FeaturedSection'
import styles from '@/home/blocks/HomeSections.module.css'
import { ToolRowSection } from '@/home/blocks/ToolRowSection'
import { type HomeSection, type HomeSectionSpec, homeSections, sectionRows } from '@/home/sections'
import { readHomeOnboardingVariant } from '@/remote_ui/popups/popupTexts'

/** A large card is as high as it is wide: from this width on one alone would fill an upright screen. */
const roomForTwo = 600

/** The sections in the order that suits the person. Those out of sight are neither laid out nor loaded. */
export function HomeSections() {
  const portrait = usePortraitLayout()
  const { usableWidth } = useScreenMetrics()
  const rows = sectionRows(readHomeOnboardingVariant(), !portrait || usableWidth >= roomForTwo)
  // The page stands as soon as its first screen is there; the rest follows in small steps.
  const isRest = useDeferredValue(true, false)
  return (isRest ? rows : rows.slice(0, 1)).map((row) => (
    <section key={row.join()} className={styles.section} data-cards={row.length > 1 || undefined}>
      {row.map((name) => (
        <Section key={name} name={name} />
      ))}
    </section>
  ))
}

function Section({ name }: { name: HomeSection }) {
  const section: HomeSectionSpec = homeSections[name]
  switch (section.kind) {
    case 'tools':
      return <ToolRowSection {...section} />
    case 'card':
      return <FeatureCardSection {...section} />
    case 'featured':
      return <FeaturedSection />
    case 'autoTools':
      return <AutoToolsSection />
  }
}
