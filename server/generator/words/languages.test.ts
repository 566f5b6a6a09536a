import { readFileSync } from 'node:fs'
import { planScene } from '@server/generator/scenes/scene'
import { inEnglish } from '@server/generator/words/languages'
import { readWish } from '@server/generator/words/wish'
import { describe, expect, it } from 'vitest'

const sceneOf = (prompt: string) => {
  const wish = readWish(prompt)
  const { place, subjects, tones, daylight } = planScene(wish)
  return { place, subjects, tones, night: daylight.time === 'night', understood: !wish.missing().length }
}

describe('the same scene in every language', () => {
  it.each([
    ['a cat on the moon', 'de', 'eine Katze auf dem Mond'],
    ['a cat on the moon', 'es', 'un gato en la luna'],
    ['a cat on the moon', 'fr', 'un chat sur la lune'],
    ['a cat on the moon', 'it', 'un gatto sulla luna'],
    ['a cat on the moon', 'pt', 'um gato na lua'],
    ['a cat on the moon', 'tr', "Ay'da bir kedi"],
    ['a cat on the moon', 'ru', 'кошка на Луне'],
    ['a cat on the moon', 'ar', 'قطة على القمر'],
    ['a cat on the moon', 'hi', 'चाँद पर एक बिल्ली'],
    ['a cat on the moon', 'ja', '月の上の猫'],
    ['a cat on the moon', 'ko', '달 위의 고양이'],
    ['a cat on the moon', 'zh', '月球上的一只猫'],
    ['a red car in the city at night', 'de', 'ein rotes Auto in der Stadt bei Nacht'],
    ['a red car in the city at night', 'es', 'un coche rojo en la ciudad de noche'],
    ['a red car in the city at night', 'fr', 'une voiture rouge dans la ville, la nuit'],
    ['a red car in the city at night', 'it', 'una macchina rossa in città di notte'],
    ['a red car in the city at night', 'pt', 'um carro vermelho na cidade à noite'],
    ['a red car in the city at night', 'tr', 'gece şehirde kırmızı bir araba'],
    ['a red car in the city at night', 'ru', 'красная машина в городе ночью'],
    ['a red car in the city at night', 'ar', 'سيارة حمراء في المدينة ليلا'],
    ['a red car in the city at night', 'hi', 'रात को शहर में लाल कार'],
    ['a red car in the city at night', 'ja', '夜の街の赤い車'],
    ['a red car in the city at night', 'ko', '밤의 도시에 있는 빨간 자동차'],
    ['a red car in the city at night', 'zh', '夜晚城市里的紅色汽車'],
    ['a green dragon in the red canyon', 'ru', 'Зелёный дракон в красном каньоне'],
    ['a small house by a mountain lake, sunset', 'tr', 'gün batımında dağ gölünün yanında küçük bir ev'],
    ['a cat on the moon, as an oil painting', 'ja', '月の上の猫, as an oil painting'],
    ['a fox in the forest, noir, black-and-white', 'de', 'ein Fuchs im Wald, noir, black-and-white'],
  ])('%s (%s)', (english, _language, prompt) => {
    expect(sceneOf(prompt)).toEqual(sceneOf(english))
  })
})

it('gives an idea of the app the same picture in every language', () => {
  expect(inEnglish('Лиса в снежном лесу, as an oil painting')).toBe('A fox in a snowy forest, as an oil painting')
  expect(inEnglish('雪の森のキツネ')).toBe('A fox in a snowy forest')
})

it.each([
  ['Change the outfit: ein rotes Kleid. Keep the face.', 'change the outfit a red dress keep the face'],
  ['une tasse de thé et une fleur rouge', 'a cup of tea and a red flower'],
  ['Mach die Haare blond', 'make the hair blonde'],
  ['ponme gafas de sol', 'add sunglasses'],
  ['сделай меня старше', 'make me older'],
  ['Mach es schöner', 'make the beautiful'],
  ['ひげを消して', 'beard the remove'],
  ['수염을 지워줘', 'beard remove'],
])('understands changes to a photo, also beside English sentences: %s', (prompt, text) => {
  expect(readWish(prompt).text).toBe(text)
})

it.each(['ein Haus und ein Gürteltier', 'зебра в лесу', '森のシマウマ', '숲속의 얼룩말'])(
  'says that it did not understand everything: %s',
  (prompt) => expect(sceneOf(prompt).understood).toBe(false),
)

describe('English prompts keep their pictures', () => {
  const unchanged = (prompt: string) => {
    const letters = prompt.normalize('NFD').replace(/[\u0300-\u036f]/g, '')
    expect(readWish(prompt).text).toBe(
      letters
        .toLowerCase()
        .replace(/[^a-z0-9&]+/g, ' ')
        .trim(),
    )
  }

  it.each([
    'Dia de los Muertos, skull portrait',
    'Rio de Janeiro beach, sunset',
    'Clark Kent, Calvin Klein suit',
    'French château, vineyard',
    'film noir detective. Rouge lips!',
    'a chat with a kind man in a hut at the strand, die hard',
    'kanji 愛 on a wall',
    'UN troops',
  ])('%s', unchanged)

  it('also those that come with the app', () => {
    const ideas = readFileSync('public/packages/funnel_aicreate/assets/imgen/inspirations/config.json', 'utf8')
    const prompts = [...ideas.matchAll(/"prompt": \{\s*"en": (".*")/g)].map(([, text]) => JSON.parse(text!) as string)
    expect(prompts.length).toBeGreaterThan(10)
    for (const prompt of prompts) expect(inEnglish(prompt)).toBe(prompt)
  })
})
