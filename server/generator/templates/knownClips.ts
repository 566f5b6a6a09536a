import { stat } from 'node:fs/promises'
import type { FilmedPeople, Glance } from '@server/generator/video/filmedPeople'
import type { Pixels } from '@/platform/codec'

/** What templates have to know of a clip before they can draw. */
export interface KnownClip {
  glance: Glance
  people: FilmedPeople
  /** The place without people, once a template has asked for it. */
  place?: Pixels
}

/** More than this many bytes of masks are not worth their memory. */
const mostBytes = 100_000_000
const keptMs = 300_000

let kept: { name: string; clip: KnownClip; forgetting: NodeJS.Timeout } | null = null

/** People try one template after the other on the same clip: who is in it is then found only once. */
export async function knownClip(file: string, study: () => Promise<KnownClip>): Promise<KnownClip> {
  const { size, mtimeMs } = await stat(file)
  const name = `${file} ${size} ${mtimeMs}`
  const known = kept?.name === name ? kept.clip : null
  clearTimeout(kept?.forgetting)
  kept = null
  const clip = known ?? (await study())
  if (clip.people.masks.length <= mostBytes) {
    const forgetting = setTimeout(() => {
      kept = null
    }, keptMs).unref()
    kept = { name, clip, forgetting }
  }
  return clip
}
