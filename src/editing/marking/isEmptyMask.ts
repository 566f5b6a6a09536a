import { maskPixels } from '@/engine/pixels'

/** Whether a mask marks less than a thousandth of the picture. */
export async function isEmptyMask(mask: Blob): Promise<boolean> {
  const { data } = await maskPixels(mask)
  let marked = 0
  for (let at = 0; at < data.length; at += 4) if (data[at]! > 127) marked++
  return marked < data.length / 4000
}
