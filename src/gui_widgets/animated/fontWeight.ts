/** A weight snapped down to the hundred, from 100 to 900. */
export function fontWeight(weight: number): number
export function fontWeight(weight: number | undefined): number | undefined
export function fontWeight(weight: number | undefined): number | undefined {
  return weight === undefined ? undefined : Math.min(9, Math.max(1, Math.trunc(weight / 100))) * 100
}
