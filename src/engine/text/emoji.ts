/** Pictures among the letters. */
export const emoji = /\p{Emoji_Presentation}|\p{Extended_Pictographic}\uFE0F|\u20E3/u

/** For devices that have none of their own. */
export const emojiFont = 'Twemoji'

let isDrawn: boolean | undefined

/** Whether the device has pictures for emoji, and not only boxes. */
export function hasEmoji(): boolean {
  if (typeof OffscreenCanvas === 'undefined') return true
  isDrawn ??= drawsColours('😀')
  return isDrawn
}

function drawsColours(text: string): boolean {
  const side = 20
  const context = new OffscreenCanvas(side, side).getContext('2d')!
  context.font = `${side * 0.8}px sans-serif`
  context.fillText(text, 0, side * 0.8)
  const { data } = context.getImageData(0, 0, side, side)
  return data.some((value, at) => at % 4 === 0 && value !== data[at + 2])
}
