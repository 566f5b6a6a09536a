/** Of a drawn picture so many neighbouring points have exactly the same colour. Photos have grain. */
const evenShare = 0.6

/** A photo has no grain where it is burnt out or black, so those places say nothing unless there is hardly anything else. */
const leastShown = 0.2

/** Whether a picture was drawn: a plain sign, a screen, a drawing with even areas. */
export function isDrawn([red, green, blue]: Float32Array[], known: Uint8Array): boolean {
  const [all, shown] = [
    { even: 0, count: 0 },
    { even: 0, count: 0 },
  ]
  for (let at = 0; at + 1 < known.length; at += 3) {
    if (!known[at] || !known[at + 1]) continue
    const [r, g, b] = [red![at]!, green![at]!, blue![at]!]
    const step = Math.abs(r - red![at + 1]!) + Math.abs(g - green![at + 1]!) + Math.abs(b - blue![at + 1]!)
    const isClipped = Math.max(r, g, b) < 0.03 || Math.min(r, g, b) > 0.985
    for (const part of isClipped ? [all] : [all, shown]) {
      part.count++
      if (step < 0.004) part.even++
    }
  }
  const { even, count } = shown.count > all.count * leastShown ? shown : all
  return even > count * evenShare
}
