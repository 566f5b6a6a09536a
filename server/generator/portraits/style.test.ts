/*
 * Runs prompts through readWish and portraitStyle, first the catalogue's own, to find words that
 * nothing understands, then single prompts whose style is known.
 */
import { portraitStyle } from '@server/generator/portraits/style'
import { ownWords, readWish } from '@server/generator/words/wish'
import { describe, expect, it } from 'vitest'
import { promptOf, shelves } from '../../../tools/content/groups/avatars/shelves'

describe('the words of a portrait', () => {
  it('are all understood where the catalogue uses them', () => {
    const templates = Object.values(shelves).flatMap((shelf) => Object.values(shelf.templates))
    const unclear = templates.map(promptOf).flatMap((prompt) => {
      // The style itself is dropped: missing() is read only after portraitStyle has looked up its
      // words in the same wish.
      const wish = readWish(ownWords(prompt))
      portraitStyle(wish)
      return wish.missing()
    })
    // Without templates the list of unclear words would be empty too, and the next check would
    // pass for nothing.
    expect(templates.length).toBeGreaterThan(50)
    expect(unclear).toEqual([])
  })

  // A role alone brings its home scene, as space for the astronaut, but a named place wins: the
  // pirate stays in the forest. For a character the anime look is dropped.
  it.each([
    ['pop-art with sunglasses', { look: 'pop', worn: 'sunglasses', light: undefined, scene: undefined }],
    ['on film with cat-glasses, neon light, plain black studio', { look: 'cinema', worn: 'cat', light: 'neon' }],
    ['as a king, plain gold studio', { kind: 'portrait', roles: ['king'], worn: undefined }],
    ['character in a forest', { kind: 'character', roles: [] }],
    ['a viking as a cartoon character', { kind: 'character', roles: ['viking'] }],
    ['an anime character', { kind: 'character', look: undefined }],
    ['astronaut', { roles: ['astronaut'], scene: { place: 'space' } }],
    ['as a businessman', { roles: ['suit'], scene: { place: 'city' } }],
    ['a pirate in a forest', { roles: ['pirate'], scene: { place: 'forest' } }],
    ['in a navy suit, plain grey studio', { kind: 'portrait', look: undefined, scene: 'studio' }],
    ['watercolour with a wreath, meadow by day', { worn: 'wreath', scene: { place: 'meadow' } }],
  ])('%s', (prompt, style) => {
    // Only the listed keys are compared; an undefined or an empty list among them is checked as
    // well.
    expect(portraitStyle(readWish(prompt))).toMatchObject(style)
  })
})
