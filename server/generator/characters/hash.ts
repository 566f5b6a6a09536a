import { randomFrom } from '@server/generator/pixels/random'

const random = randomFrom(5)
const table = Float32Array.from({ length: 8192 }, () => random())

/** The same number from 0 to 1 for the same value. Hair asks for it at every ray, so it is a look into a table. */
export const hash = (value: number): number => table[(value * 7919.37) & 8191]!
