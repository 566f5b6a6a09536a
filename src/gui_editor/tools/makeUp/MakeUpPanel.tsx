/*
 * Offers make-up looks from the content files and previews the worn ones together on one face. The
 * list of worn looks is the only state: `choose` adds, swaps or removes an entry, the slider
 * changes the last entry, and both pass the whole new list to `wear`. Area and number of a look
 * are read from its file path.
 */
import { useState } from 'react'
import type { MediaItem } from '@/content/catalogue'
import { loadContentSections } from '@/content/contentFiles'
import { ConfigItemStrip } from '@/editing/panels/ConfigItemStrip'
import { OptionSlider } from '@/editing/panels/OptionSlider'
import { makeUpAreas } from '@/engine/vision/codes'
import type { MakeUp, MakeUpArea } from '@/engine/vision/face/makeUp'
import { looksIn } from '@/engine/vision/face/makeUp'
import type { FacePlace } from '@/engine/vision/visionEngine'
import { FaceToolPanel } from '@/gui_editor/panels/FaceToolPanel'
import { useNeeded } from '@/gui_editor/panels/useNeeded'
import { useSession } from '@/gui_editor/session/useSession'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

const config = 'packages/gui_editor/assets/makeup/config.json'
/** What nobody sees behind dark glasses. */
const onLids: ReadonlySet<MakeUpArea> = new Set(['eyeShadow', 'eyeliner', 'eyelashes'])
/** In percent. */
const firstStrength = 78

/**
 * Until the traits are known, the lids count as visible and no look is refused.
 */
export const Panel = () => (
  <FaceToolPanel>{(face, traits) => <Looks face={face} showsLids={traits?.lids ?? true} />}</FaceToolPanel>
)

interface Worn {
  readonly item: MediaItem
  readonly area: MakeUpArea
  readonly look: number
  readonly percent: number
}

/** The looks of nine areas, which can be worn together; the slider belongs to the last one that was chosen. */
function Looks({ face, showsLids }: { face: FacePlace; showsLids: boolean }) {
  const session = useSession()
  const common = useTexts('common')
  const texts = useTexts('editor')
  const { value: content, waiting } = useNeeded(() => loadContentSections(config), [])
  const { tool } = useValue(session.state)
  const [chosen, setChosen] = useState<readonly Worn[]>([])
  // An undo takes all make-up off.
  const worn = tool?.previews ? chosen : []

  // Sends the complete make-up each time, keyed by area, so the list must hold at most one look
  // per area. A percent of 78 becomes a strength of 0.78, and an empty list withdraws the preview.
  const wear = (next: readonly Worn[]) => {
    setChosen(next)
    const makeUp: MakeUp = Object.fromEntries(
      next.map(({ area, look, percent }) => [area, { look, strength: percent / 100 }]),
    )
    session.preview(next.length ? ['makeUpFace', face, makeUp] : null)
  }
  const choose = (now: MediaItem | null, item: MediaItem) => {
    const place = placeOf(item)
    if (!place) return void showMessageBar(texts.lookNotAvailable)
    // Only putting on is refused; a look that is already worn can still be taken off.
    if (now && !showsLids && onLids.has(place.area)) return void showMessageBar(texts.noOpenEyes)
    // A new look in the same area takes over the strength of the one it replaces.
    const before = worn.find(({ area }) => area === place.area)
    const others = worn.filter((one) => one !== before)
    // The new look goes to the end, because the slider reads the last entry.
    wear(now ? [...others, { item, ...place, percent: before?.percent ?? firstStrength }] : others)
  }
  if (!content) return waiting
  const last = worn.at(-1)
  return (
    <>
      {last && (
        <OptionSlider
          key={last.item.filePath}
          label={common.intensity}
          value={last.percent}
          onChange={(percent) => wear([...worn.slice(0, -1), { ...last, percent }])}
        />
      )}
      <ConfigItemStrip sections={content.sections} selected={worn.map(({ item }) => item)} onSelect={choose} />
    </>
  )
}

/** A look's file stands in the folder of its area, and is named by its number. */
function placeOf({ filePath }: MediaItem): { area: MakeUpArea; look: number } | null {
  // A path ending in `eyeliner/03.png` gives the folder `eyeliner` and the number 3. A name
  // without leading digits gives NaN, which fails the range check below and yields null.
  const [folder = '', file = ''] = filePath.split('/').slice(-2)
  const area = makeUpAreas.find((one) => one.toLowerCase() === folder.toLowerCase())
  const look = Number.parseInt(file, 10)
  return area && look >= 1 && look <= looksIn(area) ? { area, look } : null
}
