import type { KnownPerson } from '@server/generator/faces/knownPerson'
import { GenerationError } from '@server/jobs/generator'

/** Of a head that is turned or bent further, in degrees, a photo tells too little: women have become men. */
const mostAside = { yaw: 48, pitch: 34 }

/** Ends the job where a head could only be guessed. */
export function refuseTurned(sitter: Pick<KnownPerson, 'headTurn'>): void {
  const { yaw, pitch } = sitter.headTurn()
  if (Math.abs(yaw) > mostAside.yaw || Math.abs(pitch) > mostAside.pitch)
    throw new GenerationError(422, 'turned_face', 'The face is turned away too far; use one from the front.')
}
