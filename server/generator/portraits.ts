import { charactersOf } from '@server/generator/portraits/character'
import { portraitOf } from '@server/generator/portraits/portrait'
import { type Sitter, sitterFrom } from '@server/generator/portraits/sitter'
import { portraitStyle } from '@server/generator/portraits/style'
import { inputOf, type Order, requestSeed, sizeOf } from '@server/generator/request'
import { ownWords, readWish } from '@server/generator/words/wish'
import type { Edited } from '@server/generator/workshop'
import { GenerationError } from '@server/jobs/generator'

/** A new portrait of the people in one or two photos. */
export async function newPortrait({ request, step: { prompt, output } }: Order): Promise<Edited> {
  const { image2 } = request.inputs
  const files = [inputOf(request, 'image'), ...(image2 ? [image2] : [])]
  const sitters: Sitter[] = []
  for (const file of files) {
    const sitter = await sitterFrom(file)
    if (!sitter)
      throw new GenerationError(
        415,
        'no_face',
        'No face can be seen in this photo; use one that shows the face closely and from the front.',
      )
    sitters.push(sitter)
    request.onProgress(0.6 * (sitters.length / files.length))
  }
  const wish = readWish(ownWords(prompt))
  const size = sizeOf({ ratio: '3:4', ...output }, false)
  const seed = requestSeed(request, prompt)
  const style = portraitStyle(wish, seed % 5)
  const picture =
    style.kind === 'character'
      ? await charactersOf(sitters, style, size, seed)
      : await portraitOf(sitters, style, size, seed)
  return { picture, missing: wish.missing() }
}
