import { hex } from '@server/generator/pixels/colour'
import { subjects } from '@server/generator/words/vocabulary'
import { readWish } from '@server/generator/words/wish'
import { expect, it } from 'vitest'

const [red, green, white] = ['#c8322c', '#3f9a52', '#efece6'].map(hex)

it.each([
  ['a red fox in a green forest', [red], [green]],
  ['a girl with red hair in the forest', [red], []],
  ['green hills with a white horse and a red car', [white, red], [green]],
  ['a castle above a green valley', [undefined], [green]],
])('knows whose colour it is: %s', (prompt, own, free) => {
  expect(readWish(prompt).coloursOf(subjects)).toEqual({ own, free })
})
