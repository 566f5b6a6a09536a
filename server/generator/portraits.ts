/*
 * Turns one or two photos and a prompt into a single portrait. The wish read from the prompt and
 * the seed settle the style, and then the photos are handled one after another. Two ways lead to
 * the picture: charactersOf works from the people themselves, portraitOf from their cut-outs, each
 * joined with its part when there are roles.
 */
import { personIn } from '@server/generator/faces/knownPerson'
import { charactersOf } from '@server/generator/portraits/character'
import { portraitOf } from '@server/generator/portraits/portrait'
import { castOf, hasWholeFace } from '@server/generator/portraits/role'
import type { Sitter } from '@server/generator/portraits/sitter'
import { portraitStyle } from '@server/generator/portraits/style'
import { inputOf, type Order, requestSeed, sizeOf } from '@server/generator/request'
import { ownWords, readWish } from '@server/generator/words/wish'
import type { Edited } from '@server/generator/workshop'

/** A new portrait of the people in one or two photos. */
export async function newPortrait({ request, step: { prompt, output } }: Order): Promise<Edited> {
  const { image2 } = request.inputs
  const files = [inputOf(request, 'image'), ...(image2 ? [image2] : [])]
  const wish = readWish(ownWords(prompt))
  // An output with a ratio of its own replaces 3:4, because it is spread last.
  const size = sizeOf({ ratio: '3:4', ...output }, false)
  const seed = requestSeed(request, prompt)
  const style = portraitStyle(wish, seed % 5)
  const people = []
  const sitters: Sitter[] = []
  for (const file of files) {
    const person = await personIn(file)
    people.push(person)
    // For a character sitters stays empty, and every() passes on an empty list, so isDrawn has to
    // test the kind by itself.
    if (style.kind !== 'character') sitters.push(await person.cutOut())
    // The person is already pushed here, so two photos report 0.3 and then 0.6.
    request.onProgress(0.6 * (people.length / files.length))
  }
  // Only clothes of a role ask for the body under them.
  const isMan = style.roles.length ? await Promise.all(people.map((person) => person.isMan())) : []
  const roles = castOf(style.roles, isMan)
  const parts = roles.map((role, index) => ({ role, isMan: isMan[index]! }))
  // Of a head that is cut off a character shows more.
  const isDrawn = style.kind === 'character' || (roles.length > 0 && !sitters.every(hasWholeFace))
  const picture = isDrawn
    ? await charactersOf(people, { ...style, roles }, size, seed)
    : await portraitOf(
        sitters.map((sitter, index) => ({ ...sitter, part: parts[index] })),
        style,
        size,
        seed,
      )
  return { picture, missing: wish.missing() }
}
