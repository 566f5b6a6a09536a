import { useEffect, useRef, useState } from 'react'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { loadContentSections } from '@/content/contentFiles'
import { ConfigItemStrip } from '@/editing/panels/ConfigItemStrip'
import { OptionSlider } from '@/editing/panels/OptionSlider'
import styles from '@/editing/panels/panels.module.css'
import type { StillCompositor } from '@/engine/compositor/types'
import type { Look as VisionLook, VisionSession } from '@/engine/vision/visionEngine'
import type { EditSession } from '@/gui_editor/session/EditSession'
import { useSession } from '@/gui_editor/session/useSession'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** A look whose file is there. */
export interface LoadedLook {
  readonly sample: VisionLook
  /** Its place among the live effects. */
  readonly effect: 'lut_filter' | 'image_effect'
  readonly install: (still: StillCompositor) => void
  /** The same on the whole picture; the strength is in percent. */
  readonly apply: (vision: VisionSession, strength: number) => Promise<void>
}

interface LookPanelProps {
  /** The file that lists the looks. */
  config: string
  /** Reads the file of a look; null when it cannot be read. */
  load: (path: string) => Promise<LoadedLook | null>
}

/** Looks to choose from, each shown on the person's own photo, and the strength of the chosen one. */
export function LookPanel({ config, load }: LookPanelProps) {
  const session = useSession()
  const common = useTexts('common')
  const { tool } = useValue(session.state)
  const content = useLoaded(() => loadContentSections(config), [config])
  const [sheets] = useState(() => new LookSheets(session, load))
  const [chosen, setChosen] = useState<{ item: MediaItem; look: LoadedLook } | null>(null)
  const [strength, setStrength] = useState(100)
  const installed = useRef<{ still: StillCompositor; look: LoadedLook } | null>(null)
  // An undo takes the look away.
  const current = tool?.previews ? chosen : null
  const asksForPeople = current !== null && 'hook' in current.look.sample && current.look.sample.hook !== undefined
  const people = useLoaded(asksForPeople ? () => session.ask(peopleIn) : null, [session, asksForPeople])
  const told = useRef<StillCompositor | null>(null)

  const show = (look: LoadedLook, percent: number) =>
    session.preview(
      (vision) => look.apply(vision, percent),
      (still) => {
        if (installed.current?.still !== still || installed.current.look !== look) {
          still.clearEffects()
          look.install(still)
          installed.current = { still, look }
        }
        if (people && told.current !== still) {
          still.setBokehMaskPng(people)
          told.current = still
        }
        still.configureEffect(look.effect, { intensity: percent / 100 })
      },
    )
  const latest = useLatest(() => current && show(current.look, strength))
  useEffect(() => {
    // What a person has chosen meanwhile shows at once.
    void session.drawLive().then((still) => still && latest.current())
  }, [session, latest])
  // biome-ignore lint/correctness/useExhaustiveDependencies: what shows changes where people stand
  useEffect(() => void latest.current(), [people, latest])

  if (!content) return <ProgressRing size={32} className={styles.waiting} />
  const sectionOf = (item: MediaItem) => content.sections.find(({ mediaItems }) => mediaItems.includes(item))!
  const choose = async (item: MediaItem | null) => {
    if (!item) {
      installed.current = null
      return session.preview(null, (still) => still.clearEffects())
    }
    const look = (await sheets.looksOf(sectionOf(item))).get(item)
    // While its file was loaded the person may have gone on to another tool.
    if (!look || session.state.value.tool?.kind !== tool?.kind) return
    setChosen({ item, look })
    show(look, strength)
  }
  const change = (percent: number) => {
    setStrength(percent)
    if (current) show(current.look, percent)
  }
  return (
    <div className={styles.lookPanel}>
      <ConfigItemStrip
        sections={content.sections}
        selected={current?.item ?? null}
        onSelect={(item) => void choose(item)}
        picture={(item) => <Sample sheets={sheets} section={sectionOf(item)} item={item} />}
      />
      <div className={styles.strength} data-shown={current !== null} inert={!current}>
        <OptionSlider label={common.intensity} value={strength} min={1} neutral={100} onChange={change} />
      </div>
    </div>
  )
}

const peopleIn = async (vision: VisionSession) => new Uint8Array(await (await vision.personMask()).arrayBuffer())

/** Sharp on every phone. */
const sampleSide = 144

type Looks = ReadonlyMap<MediaItem, LoadedLook | null>

/** The person's photo in small with the looks of a group, made when the group first shows. */
class LookSheets {
  readonly #looks = new Map<ContentSection, Promise<Looks>>()
  readonly #sheets = new Map<ContentSection, Promise<ImageBitmap>>()

  constructor(
    readonly session: EditSession,
    readonly load: LookPanelProps['load'],
  ) {}

  looksOf(section: ContentSection): Promise<Looks> {
    const looks = this.#looks.get(section) ?? this.#read(section)
    this.#looks.set(section, looks)
    return looks
  }

  /** Where an item's sample stands on the sheet of its group; null for one whose file is missing. */
  async sampleOf(section: ContentSection, item: MediaItem): Promise<{ sheet: ImageBitmap; at: number } | null> {
    const there = [...(await this.looksOf(section))].flatMap(([one, look]) => (look ? [{ one, look }] : []))
    const at = there.findIndex(({ one }) => one === item)
    if (at < 0) return null
    const looks = there.map(({ look }) => look.sample)
    const sheet = this.#sheets.get(section) ?? this.session.ask((vision) => vision.samples(looks, sampleSide))
    this.#sheets.set(section, sheet)
    return { sheet: await sheet, at }
  }

  async #read({ mediaItems }: ContentSection): Promise<Looks> {
    return new Map(await Promise.all(mediaItems.map(async (item) => [item, await this.load(item.filePath)] as const)))
  }
}

function Sample({ sheets, section, item }: { sheets: LookSheets; section: ContentSection; item: MediaItem }) {
  const { fileMissing } = useTexts('editor')
  const canvas = useRef<HTMLCanvasElement>(null)
  const sample = useLoaded(() => sheets.sampleOf(section, item), [sheets, section, item])
  useEffect(() => {
    if (!sample || !canvas.current) return
    const { sheet, at } = sample
    const context = canvas.current.getContext('2d')!
    context.drawImage(sheet, at * sampleSide, 0, sampleSide, sampleSide, 0, 0, sampleSide, sampleSide)
  }, [sample])
  if (sample === null) return <span className={styles.missing}>{fileMissing}</span>
  return <canvas ref={canvas} width={sampleSide} height={sampleSide} className={styles.sample} />
}
