import { readFile } from 'node:fs/promises'
import { type Segment, segmentsOf } from '@server/generator/speech/lines'
import { repeats } from '@server/generator/speech/passages'
import { spansOf, stepSeconds, windowsOf } from '@server/generator/speech/voice'
import { betweenPauses, type Word } from '@server/generator/speech/words'
import { bytesOf } from '@server/generator/speech/writer'
import { generatorTrials } from '@server/test/generatorTrials'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'

const { prepare, close, made } = generatorTrials()
beforeAll(prepare)
afterAll(close)

const heardIn = (audio: string) => made({ route: '/video/transcribe', inputs: { audio }, extension: 'json' })

/** A synthetic voice: "Good morning everybody. Today I want to show you how I bake bread at home …" */
const spoken = 'server/test/spoken.ogg'

it('tells what is said, with the time of every word', async () => {
  const { file, standIn } = await heardIn(spoken)
  const { segments } = JSON.parse(await readFile(file, 'utf8')) as { segments: Segment[] }
  const text = segments.map((segment) => segment.text).join(' ')
  expect([text, standIn]).toEqual([expect.stringContaining('Today I want to show you how I'), false])
  expect(segments.find((segment) => segment.text === 'Today')!.startMs / 1000).toBeCloseTo(2.1, 0)
  // "Good morning everybody." ends before the next sentence begins.
  expect([segments[0]!.cueId, segments[2]!.cueId, segments[3]!.cueId]).toEqual([0, 0, 1])
})

it('invents no words where there is only music', async () => {
  await expect(heardIn('public/assets/music/golden_hour.m4a')).rejects.toMatchObject({ errorCode: 'no_speech' })
})

describe('a long speech', () => {
  const steps = (seconds: number, value: number) => new Array<number>(Math.round(seconds / stepSeconds)).fill(value)
  const lengths = (likely: number[]) =>
    windowsOf(spansOf(likely), likely).map((window) => Math.round(window.at(-1)!.to - window[0]!.from))

  it.each([
    ['is heard in one piece while it is short', [10, 1, 10], [21]],
    ['is parted at a long silence', [5, 4, 5], [5, 5]],
    ['is parted at the longest pause of what fits', [8, 1, 10, 2, 6, 0.5, 12], [19, 19]],
    ['without a pause is parted all the same', [40], [14, 26]],
  ])('%s', (_, seconds, windows) => {
    expect(lengths(seconds.flatMap((length, at) => steps(length, at % 2 ? 0 : 0.9)))).toEqual(windows)
  })
})

it('moves the border of two words into the pause between them', () => {
  const words = [
    { text: 'a', from: 0, to: 0.8 },
    { text: 'b', from: 0.8, to: 1.5 },
  ]
  const pauses = Array.from({ length: 150 }, (_, at) => at >= 90 && at < 110)
  expect(betweenPauses(words, pauses)).toEqual([
    { text: 'a', from: 0, to: 0.9 },
    { text: 'b', from: 1.1, to: 1.5 },
  ])
  const atOnce = ['I', 'a', 'man'].map((text) => ({ text, from: 0.5, to: 0.5 }))
  expect(betweenPauses(atOnce, Array<boolean>(100).fill(false)), 'no word begins before the last one ends').toEqual([
    { text: 'I', from: 0.5, to: 0.58 },
    { text: 'a', from: 0.58, to: 0.66 },
    { text: 'man', from: 0.66, to: 1 },
  ])
  const afterPause = [
    { text: 'A', from: 1.08, to: 1.12 },
    { text: 'friend', from: 1.12, to: 1.5 },
  ]
  expect(betweenPauses(afterPause, pauses)[0], 'a short word stays behind the pause').toMatchObject({ from: 1.08 })
})

it('tells a network that has lost its way from people who say something twice', () => {
  const letters = new Map(
    Array.from({ length: 400 }, (_, code) => String.fromCodePoint(code + 33)).map((letter) => [
      bytesOf(letter)[0]!,
      letter,
    ]),
  )
  const isLost = (pieces: string[]) => {
    const texts = [...new Set(pieces)]
    return repeats({ texts }, { pieces: pieces.map((text) => ({ id: texts.indexOf(text), score: 0, looks: [] })) })
  }
  const sentence = 'Today I want to show you how I bake bread at home without any machine'.split(' ')
  expect([2, 5].map((times) => isLost(Array<string[]>(times).fill(sentence).flat()))).toEqual([false, true])
  // Each Thai letter is three pieces, of which the first two are nearly always the same.
  const thai = (text: string) => Array.from(new TextEncoder().encode(text), (byte) => letters.get(byte)!)
  expect(isLost(thai('สวัสดีค่ะขณะนี้เป็นเวลาเก้านาฬิกาสามสิบห้านาทีเจ็ดวินาทีขอบคุณค่ะ'))).toBe(false)
  expect(isLost(thai('ขอบคุณค่ะ'.repeat(7)))).toBe(true)
})

describe('captions', () => {
  const wordsOf = (text: string, space = ' '): Word[] =>
    text.split(space).map((text, at) => ({ text, from: at * 0.4, to: at * 0.4 + 0.35 }))
  const captions = (language: string, words: Word[], space = ' ') => {
    const segments = segmentsOf([{ language, words }])
    return [...new Set(segments.map(({ cueId }) => cueId))].map((id) =>
      segments.flatMap(({ cueId, text }) => (cueId === id ? text : [])).join(space),
    )
  }

  it('end with a sentence, and before what belongs to the next words', () => {
    expect(
      captions('en', wordsOf('Hello there. When we came home, the cat was asleep on the sofa in the kitchen.')),
    ).toEqual(['Hello there.', 'When we came home, the cat was asleep', 'on the sofa in the kitchen.'])
  })

  it('break between words also where no spaces part them, and tell the time of each', () => {
    const spoken = '今日は家でパンを作ります。まず粉と水と塩がいります。'
    expect(captions('ja', wordsOf(spoken, ''), '')).toEqual([
      '今日は家でパンを作ります。',
      'まず粉と水と塩がいります。',
    ])
    const words = segmentsOf([{ language: 'ja', words: wordsOf(spoken, '') }])
    expect(words.slice(0, 2)).toMatchObject([
      { text: '今日', startMs: 0 },
      { text: 'は', startMs: 800 },
    ])
    const foreign = ['私', 'は', 'Anna', 'Lee', 'で', 'す'].map((text, at) => ({ text, from: at, to: at + 1 }))
    const heard = segmentsOf([{ language: 'ja', words: foreign }])
    expect(heard.map(({ text }) => text)).toEqual(['私', 'は', 'Anna', 'Lee', 'です'])
    const [first] = captions('th', wordsOf('วันนี้ฉันอยากให้คุณดูว่าฉันทำขนมปังที่บ้านอย่างไรและต้องใช้อะไรบ้าง', ''), '')
    expect(first).toBe('วันนี้ฉันอยาก')
  })
})
