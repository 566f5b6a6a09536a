/** Directions in a quarter turn. */
const directions = 12

/**
 * How much of the detail around a place lies in straight lines that run through, also in two crossing directions: about 0.3
 * for grass, 0.7 for bricks, 1 for blinds.
 */
export function linedness(detail: Float32Array, side: number, place: number, reach: number): number {
  const [x, y] = [place % side, Math.floor(place / side)]
  const shares = Array.from({ length: 2 * directions }, (_, direction) => {
    const angle = (Math.PI * direction) / (2 * directions)
    const [right, below] = [Math.cos(angle), Math.sin(angle)]
    const [sums, counts] = [new Float64Array(2 * reach + 1), new Float64Array(2 * reach + 1)]
    let all = 0
    for (let down = Math.max(-reach, -y); down <= Math.min(reach, side - 1 - y); down++) {
      for (let across = Math.max(-reach, -x); across <= Math.min(reach, side - 1 - x); across++) {
        if (down * down + across * across > reach * reach) continue
        const value = detail[place + down * side + across]!
        const line = (reach + 0.5 + across * right + down * below) | 0
        sums[line]! += value
        counts[line]!++
        all += value * value
      }
    }
    // What doesn't go on along a line cancels out in its sum.
    const left = sums.reduce((sum, value, line) => sum + (value * value) / Math.max(1, counts[line]!), 0)
    return all ? left / all : 0
  })
  return Math.max(...shares.slice(directions).map((share, at) => share + shares[at]!))
}
