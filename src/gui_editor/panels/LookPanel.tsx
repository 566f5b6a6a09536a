import { useEffect, useRef, useState } from 'react'
import { engine, platform } from '@/app/environment'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { loadContentSections } from '@/content/contentFiles'
import { ConfigItemStrip } from '@/editing/panels/ConfigItemStrip'
import { OptionSlider } from '@/editing/panels/OptionSlider'
import styles from '@/editing/panels/panels.module.css'
import type { Looks } from '@/engine/looks/looks'
import type { VisionSession } from '@/engine/vision/visionEngine'
import { useNeeded } from '@/gui_editor/panels/useNeeded'
import type { EditSession } from '@/gui_editor/session/EditSession'
import { useSession } from '@/gui_editor/session/useSession'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** A look whose file is there, by its strength from 0 to 1. */
export type LoadedLook = (strength: number) => Looks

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
  const { value: content, waiting } = useNeeded(() => loadContentSections(config), [config])
  const [sheets] = useState(() => new LookSheets(session, load))
  const [chosen, setChosen] = useState<{ item: MediaItem; look: LoadedLook } | null>(null)
  const wanted = useRef<MediaItem | null>(null)
  const [strength, setStrength] = useState(100)
  // An undo takes the look away.
  const current = tool?.previews ? chosen : null
  const show = (look: LoadedLook, percent: number) => session.preview(look(percent / 100))
  useEffect(() => {
    void session.drawLive()
  }, [session])
  useEffect(() => () => sheets.close(), [sheets])

  if (!content) return waiting
  const sectionOf = (item: MediaItem) => content.sections.find(({ mediaItems }) => mediaItems.includes(item))!
  const choose = async (item: MediaItem | null) => {
    wanted.current = item
    if (!item) return session.preview(null)
    const look = (await sheets.looksOf(sectionOf(item))).get(item)
    // While its file was loaded the person may have gone on to another look or tool.
    if (!look || wanted.current !== item || session.state.value.tool?.kind !== tool?.kind) return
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

/** Sharp on every phone. */
const sampleSide = 144

type LoadedLooks = ReadonlyMap<MediaItem, LoadedLook | null>

/** The person's photo in small with the looks of a group, made when the group first shows. */
class LookSheets {
  readonly #looks = new Map<ContentSection, Promise<LoadedLooks>>()
  readonly #sheets = new Map<ContentSection, Promise<ImageBitmap>>()
  #vision: Promise<VisionSession> | null = null

  constructor(
    readonly session: EditSession,
    readonly load: LookPanelProps['load'],
  ) {}

  looksOf(section: ContentSection): Promise<LoadedLooks> {
    const looks = this.#looks.get(section) ?? this.#read(section)
    this.#looks.set(section, looks)
    return looks
  }

  /** Where an item's sample stands on the sheet of its group; null for one whose file is missing. */
  async sampleOf(section: ContentSection, item: MediaItem): Promise<{ sheet: ImageBitmap; at: number } | null> {
    const there = [...(await this.looksOf(section))].flatMap(([one, look]) => (look ? [{ one, look }] : []))
    const at = there.findIndex(({ one }) => one === item)
    if (at < 0) return null
    const looks = there.map(({ look }) => look(1))
    this.#vision ??= this.#openSmall()
    const sheet = this.#sheets.get(section) ?? this.#vision.then((vision) => vision.samples(looks, sampleSide))
    this.#sheets.set(section, sheet)
    return { sheet: await sheet, at }
  }

  /** A small copy with an engine session of its own: samples wait for nothing that is looked for in the photo itself. */
  async #openSmall(): Promise<VisionSession> {
    const { image } = this.session.shown.value!
    const { codec, files } = platform()
    const scale = Math.min(1, (2 * sampleSide) / Math.min(image.width, image.height))
    const [resizeWidth, resizeHeight] = [image.width, image.height].map((length) => Math.round(length * scale))
    const small = await createImageBitmap(image, { resizeWidth, resizeHeight, resizeQuality: 'high' })
    const path = `${this.session.newFilePrefix()}samples.png`
    await files.write(path, await codec.encode(small, 'png'))
    const vision = engine().vision.openSession()
    try {
      await vision.setBase(path)
      return vision
    } catch (error) {
      void vision.close()
      throw error
    }
  }

  close(): void {
    // Whoever leaves at once takes the copy away before it was opened.
    void this.#vision?.then(
      (vision) => vision.close(),
      () => {},
    )
    this.#vision = null
    this.#sheets.clear()
  }

  async #read({ mediaItems }: ContentSection): Promise<LoadedLooks> {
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
