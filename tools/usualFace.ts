// Writes server/generator/characters/usualFace.json, the mean of real faces: `node tools/run.mjs tools/usualFace.ts PHOTO...`.
// Grown faces that are seen from the front and do not laugh aloud count; ages, skins and forms should be as mixed as people are.
import { writeFileSync } from 'node:fs'
import { type Features, featuresOf, turnIn } from '@server/generator/characters/fitted'
import { personOf } from '@server/generator/faces/knownPerson'
import { type FaceStudy, studied } from '@server/generator/faces/study'
import { openPicture } from '@server/generator/pixels/picture'

const smallestFace = 55
const widestMouth = 0.11

function isPlain(face: FaceStudy): boolean {
  const { yaw, pitch } = turnIn(face.landmarks)
  const [upper, lower] = [face.at(13), face.at(14)]
  const open = Math.hypot(upper.x - lower.x, upper.y - lower.y) / face.size
  return face.size > smallestFace && Math.abs(yaw) < 27 && Math.abs(pitch) < 27 && open < widestMouth
}

const [women, men]: [Features[], Features[]] = [[], []]
for (const photo of process.argv.slice(2)) {
  const study = await studied(await openPicture(photo))
  for (const face of study.faces.filter(isPlain)) {
    const { age, male } = await personOf(study, face).impression()
    if (age > 17 && Math.abs(male - 0.5) > 0.1) (male > 0.5 ? men : women).push(featuresOf(face.landmarks))
  }
}

const meanOf = (faces: readonly Features[]): number[] =>
  faces[0]!.flatMap((place, index) =>
    place.map((_, axis) => {
      const sum = faces.reduce((whole, face) => whole + face[index]![axis]!, 0)
      return Math.round((sum / faces.length) * 100) / 100
    }),
  )
console.log(`${women.length} women and ${men.length} men`)
writeFileSync(
  'server/generator/characters/usualFace.json',
  JSON.stringify({ soft: meanOf(women), strong: meanOf(men) }),
)
process.exit()
