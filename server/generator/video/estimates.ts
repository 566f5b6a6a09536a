import type { Asked } from '@server/generator/request'
import { isClipTemplate } from '@server/generator/templates/templates'
import { openClip } from '@server/generator/video/clipFile'
import { clamp } from '@/platform/numbers'

/** Seconds of work for a second of Full HD, on eight cores that have nothing else to do. */
const pace: Readonly<Record<string, number>> = {
  '/video/convert': 0.5,
  '/video/segment': 4,
  '/video/erase': 8,
  '/video/interpolate': 3,
}
const templatePace = 5
const editPace = 4
const fullHd = 1920 * 1080
/** Somebody is told within seconds what a clip suits, however long it is. */
const checkSeconds = 4

/** How long a clip will be worked on. */
export async function clipSeconds({ route, parameters, inputs }: Asked): Promise<number> {
  if (route === '/video/check') return checkSeconds
  const { input, width, height, seconds } = await openClip(inputs.video!)
  await input.close()
  const share = (name: string, usual: number) =>
    typeof parameters[name] === 'number' ? clamp(parameters[name]) : usual
  const part = Math.max(0, share('end_pos', 1) - share('start_pos', 0)) * seconds
  const own = pace[route] ?? (isClipTemplate(parameters.flow_id) ? templatePace : editPace)
  return 3 + part * own * clamp((width * height) / fullHd, 0.25, 4)
}
