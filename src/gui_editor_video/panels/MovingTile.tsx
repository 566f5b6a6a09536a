import { useEffect, useRef, useState } from 'react'
import { engine } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import type { MediaItem } from '@/content/catalogue'
import { itemName } from '@/content/itemTitle'
import styles from '@/editing/panels/panels.module.css'
import type { MovingSamples } from '@/engine/film/moving/sampleClient'
import { type Sample, tellingSecond } from '@/engine/film/moving/samples'
import { useClock } from '@/gui_widgets/animated/clock'
import { useTexts } from '@/l10n/useTexts'

interface MovingTileProps {
  /** Animations are named after their slot. */
  kind: Sample['kind']
  /** An entry of a catalogue of transitions, animations, effects, filters or texts. */
  item: MediaItem
  /** What it plays over: the person's own clips. Tiles that are given the same list share one worker. */
  pictures: readonly ImageBitmap[]
}

/** Neighbours play one after the other: all at once they would flash as one. */
const apartMs = 370
let tiles = 0

/** Shows an entry in motion while somebody can see it. */
export function MovingTile({ kind, item, pictures }: MovingTileProps) {
  const { fileMissing } = useTexts('editor')
  const canvas = useRef<HTMLCanvasElement>(null)
  const samples = useMovingSamples(pictures)
  const drawing = useRef(false)
  const [missing, setMissing] = useState(false)
  const seconds = item.metadata.defaultDurationSec ?? 1
  const sample: Sample = { kind, path: item.filePath, seconds, words: itemName(item), uniforms: item.metadata.uniforms }

  const [startMs] = useState(() => (tiles++ % 6) * apartMs)
  const still = { durationMs: tellingSecond(sample) * 1000, restAt: 1 }
  useClock(canvas, { ...still, startMs, repeat: true, run: !missing && kind !== 'filter' }, async (_, elapsedMs) => {
    // A slow phone shows fewer frames instead of late ones.
    if (!samples || drawing.current) return
    drawing.current = true
    const image = await samples.at(sample, elapsedMs / 1000).catch((error) => {
      logWarning(`"${sample.path}" cannot be shown`, error)
      return null
    })
    if (!image) return setMissing(true)
    canvas.current?.getContext('bitmaprenderer')?.transferFromImageBitmap(image)
    drawing.current = false
  })

  if (missing) return <span className={styles.missing}>{fileMissing}</span>
  return <canvas ref={canvas} className={styles.sample} />
}

/** Sharp enough on every phone, for a tile. */
const tilePixels = 160

const open = new Map<readonly ImageBitmap[], { samples: MovingSamples; users: number }>()

function useMovingSamples(pictures: readonly ImageBitmap[]): MovingSamples | null {
  const [samples, setSamples] = useState<MovingSamples | null>(null)
  useEffect(() => {
    const shared = open.get(pictures) ?? { samples: engine().openMovingSamples(pictures, tilePixels), users: 0 }
    open.set(pictures, shared)
    shared.users++
    setSamples(shared.samples)
    return () => {
      shared.users--
      // Tiles of the next group may take it over at once.
      queueMicrotask(() => {
        if (shared.users > 0 || open.get(pictures) !== shared) return
        open.delete(pictures)
        shared.samples.close()
      })
    }
  }, [pictures])
  return samples
}
