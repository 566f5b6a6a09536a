import type { Bench } from '@server/generator/byWords/bench'
import { youngSkin } from '@server/generator/faces/ages/younger'
import { closeUp, type KnownPerson, paintedOn } from '@server/generator/faces/knownPerson'
import type { OwnBeard } from '@server/generator/faces/ownBeard'
import type { Picture } from '@server/generator/pixels/picture'
import type { Point } from '@server/generator/pixels/warp'
import { orders } from '@server/generator/words/vocabulary'
import type { Wish } from '@server/generator/words/wish'
import type { Edited } from '@server/generator/workshop'
import { GenerationError } from '@server/jobs/generator'
import { showsTeeth, withWhiterTeeth } from '@/engine/vision/face/whitening'
import { smoothStep } from '@/platform/numbers'

/** "Give me wrinkles" and "a darker skin" ask for something else. */
const smoother =
  /\b(?:smooth\w*|soft\w*|clear\w*|clean|retouch|flawless|perfect|fix|remove|delete|erase|hide|less|no|without|rid)\b.*\b(?:skin|wrinkles?|pimples?|zits?|acne|blemish(?:es)?|blackheads?|dark circles|(?:spots?|marks?|redness|scars?) (?:(?:on|in|from|of) )?(?:\w+ )?(?:face|forehead|cheeks?|chin|nose))\b/

/** Whiter teeth and smoother skin; everything else of a face stays as it is. */
export async function retouched(bench: Bench, wish: Wish): Promise<boolean> {
  const isTeeth = wish.has(...orders.teeth)
  const isSkin = smoother.test(wish.text)
  const work = (change: (picture: Picture, point: Point) => Promise<Picture>) =>
    bench.each(wish, (face) => change(bench.study.picture, bench.shareOf(face)))
  const whitened = isTeeth && (await work(withWhiteTeeth))
  const smoothed =
    isSkin && (await work(async (picture, point) => (await closeUp(picture, point, 'head', freshened)).picture))
  if (!whitened && !smoothed) return false
  // "Whiten" and "dark circles" were understood as well.
  wish.has(...wish.text.split(' '))
  return true
}

const withWhiteTeeth = (picture: Picture, point: Point): Promise<Picture> =>
  paintedOn(picture, point, async (part, face) => {
    if (!showsTeeth(part, face)) throw new GenerationError(422, 'no_teeth', 'No teeth can be seen in this photo.')
    return withWhiterTeeth(part, face, 0.85)
  })

/** Skin without spots and fine lines, but with its pores; beards keep theirs, and lips their colour. */
export async function freshened(person: KnownPerson, strength = 1): Promise<Edited> {
  const { study, face } = person
  const [parts, own] = [await person.looseParts(), (await person.isMan()) ? await person.beard() : null]
  return {
    picture: youngSkin(
      { study, face, parts: { ...parts, lips: new Float32Array(parts.lips.length) }, beard: own && withStubble(own) },
      strength,
    ),
  }
}

/** Between the hairs of a thin moustache skin shows, which is no blemish; a shaved chin keeps half of its grain. */
function withStubble(beard: OwnBeard): OwnBeard {
  const grown = smoothStep(beard.cover, 0.03, 0.08)
  const { front, zone } = beard
  return { ...beard, hairs: beard.hairs.map((hair, at) => Math.max(hair, front[at]! * grown, zone[at]! * 0.3)) }
}
