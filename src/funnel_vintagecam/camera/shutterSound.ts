import { chance } from '@/engine/looks/camera/chance'

const rate = 44_100

/** A mirror goes up and a curtain falls: two short knocks, the second one duller. */
const knocks = [
  { at: 0, pitch: 2600, loud: 0.5, fades: 0.004 },
  { at: 0.004, pitch: 900, loud: 0.45, fades: 0.012 },
  { at: 0.062, pitch: 1900, loud: 0.4, fades: 0.005 },
  { at: 0.066, pitch: 420, loud: 0.5, fades: 0.02 },
] as const

/** The sound of the shutter as samples, 44,100 a second. */
export function shutterSamples(): Float32Array<ArrayBuffer> {
  const random = chance(35)
  const samples = new Float32Array(rate * 0.16)
  for (const { at, pitch, loud, fades } of knocks) {
    let last = 0
    for (let place = Math.floor(at * rate); place < samples.length; place++) {
      const seconds = place / rate - at
      // Noise that is led through a resonance: metal and springs.
      last += (random() * 2 - 1 - last) * 0.55
      const ring = Math.sin(2 * Math.PI * pitch * seconds) * 0.5 + last
      samples[place]! += loud * ring * Math.exp(-seconds / fades)
    }
  }
  return samples
}
