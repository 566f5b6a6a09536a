import { setContentFolder } from '@server/generator/contentFolder'
import { onCard } from '@server/generator/illustrated/card'
import { greetingIn, withoutGreeting } from '@server/generator/illustrated/greetings'
import { newScene } from '@server/generator/illustrated/newScene'
import { emptyPicture } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

setContentFolder('public')

it.each([
  ['Frohe Weihnachten', 'a christmas tree with presents'],
  ['joyeux noël mamie!', 'a christmas tree with presents'],
  ['с новым годом', 'fireworks over a town at night'],
  ['boa noite', 'a teddy bear sleeping in a bed at night'],
  ['お誕生日おめでとう', 'a birthday cake with candles and balloons'],
  ['happy birthday mia', 'birthday cake for Mia with balloons'],
])('shows what a card with "%s" shows', (greeting, picture) => {
  expect(withoutGreeting(greeting)).toBe(picture)
})

it.each([
  ['gute Besserung mit Blumen und einem Teddy', 'mit Blumen und einem Teddy'],
  ['a cat on a sofa, thank you', 'a cat on a sofa,'],
  ['thanksgiving dinner with a turkey', 'thanksgiving dinner with a turkey'],
  ['merry christmas with a tree by the fireplace', 'merry christmas with a tree by the fireplace'],
])('leaves to "%s" what it names itself', (sentence, rest) => {
  expect(withoutGreeting(sentence)).toBe(rest)
})

it('understands every picture that it shows', () => {
  for (const greeting of [
    'happy easter',
    "happy mother's day",
    'get well soon',
    'I love you',
    'thanks',
    'congratulations',
  ])
    expect(newScene(greeting, 0)?.missing).toEqual([])
})

it.each([
  ['happy birthday grandma with flowers', 'Happy birthday Grandma'],
  ['merry christmas from our family, with a tree and presents', 'Merry Christmas from our family'],
  ['merry christmas, snowy forest', 'Merry Christmas'],
  ['happy birthday mom and a cake', 'Happy birthday Mom'],
  ['gute nacht', 'Gute Nacht'],
  ['с днем рождения, мама!', 'С днем рождения, Мама!'],
  ['生日快乐', '生日快乐'],
  ['a cat on a sofa, thank you', undefined],
  ['bonjour, dessine un chat', undefined],
])('reads the words of a card in "%s"', (sentence, words) => {
  expect(greetingIn(sentence)).toBe(words)
})

it('writes them below the picture', async () => {
  const [size, blue] = [{ width: 300, height: 300 }, [0.1, 0.2, 0.8] as const]
  const card = await onCard('Good night', size, async ({ width, height }) => emptyPicture(width, height, blue))
  const inked = (from: number, to: number) =>
    card.red.reduce((sum, red, at) => {
      const y = Math.floor(at / size.width)
      return y >= from && y < to && red > 0.55 && card.blue[at]! < 0.4 ? sum + 1 : sum
    }, 0)
  expect([card.width, card.height]).toEqual([300, 300])
  expect(card.blue[100 * 300 + 150]).toBeCloseTo(0.8, 1)
  expect(inked(0, 240)).toBe(0)
  expect(inked(240, 300)).toBeGreaterThan(400)
})
