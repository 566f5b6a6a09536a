import type { Asked } from '@server/generator/request'
import { openClip } from '@server/generator/video/clipFile'
import type { SecondsOf } from '@server/jobs/clipSeconds'
import { clamp } from '@/platform/numbers'

const fullHd = 1920 * 1080

/** How long a clip will be worked on, at a pace in Full HD. */
export async function clipSeconds(
  file: string,
  pace: number,
  { parameters }: Asked,
  secondsOf: SecondsOf,
): Promise<number> {
  const { input, width, height } = await openClip(file)
  await input.close()
  // What a file says of its length may be wrong.
  const seconds = await secondsOf(file)
  const share = (name: string, usual: number) =>
    typeof parameters[name] === 'number' ? clamp(parameters[name]) : usual
  const part = Math.max(0, share('end_pos', 1) - share('start_pos', 0)) * seconds
  return 2 + part * pace * clamp((width * height) / fullHd, 0.25, 4)
}

/** The same for a sound. */
export const soundSeconds = async (file: string, pace: number, secondsOf: SecondsOf): Promise<number> =>
  2 + (await secondsOf(file)) * pace
