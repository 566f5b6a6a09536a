import { setContentFolder } from '@server/generator/contentFolder'
import { withoutGreeting } from '@server/generator/illustrated/greetings'
import { newScene } from '@server/generator/illustrated/newScene'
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
