/*
 * Checks the size and the line breaks that `fitText` finds, with a made-up letter width in place
 * of a font, so that the expected numbers can be worked out by hand.
 */
import { describe, expect, test } from 'vitest'
import { fitText } from '@/engine/text/fitText'

/** Every letter is half as wide as it is high. */
const widthOf = (text: string) => [...text].length / 2
const linesOf = (text: string, width: number, height: number) => fitText(text, widthOf, width, height).lines

describe('a text in its box', () => {
  test('is as large as the box allows', () => {
    // Four letters are 2 wide at size 1, so 200 allows size 100, and 5% less is drawn: 95.
    const { size, lines } = fitText('word', widthOf, 200, 400)
    expect(lines).toEqual(['word'])
    expect(size).toBeCloseTo(95, 0)
    // Wide and low: now the height decides.
    expect(fitText('word', widthOf, 1000, 110).size).toBeCloseTo(95, 0)
  })

  // Rows without spaces rest on the word breaks of `Intl.Segmenter`. The 30 letters exceed the
  // limit of 28, so they become two pieces of 15.
  test.each([
    ['breaks between words', 'happy new year', 100, 100, ['happy', 'new', 'year']],
    ['never breaks a word', 'congratulations', 40, 400, ['congratulations']],
    ['breaks a word that nobody could read', 'x'.repeat(30), 150, 100, ['x'.repeat(15), 'x'.repeat(15)]],
    ['keeps the lines a person made', 'a\n\nb', 100, 100, ['a', '', 'b']],
    ['keeps the point with its word', 'stop. go.', 60, 120, ['stop.', 'go.']],
    ['breaks Chinese between words', '我们明天见面', 50, 180, ['我们', '明天', '见面']],
    ['keeps a Japanese particle with its word', '家でパンを', 70, 120, ['家で', 'パンを']],
    ['starts no line with a closing mark', '新年好。', 100, 120, ['新年', '好。']],
    ['breaks Thai between words', 'สวัสดีปีใหม่', 36, 120, ['สวัสดี', 'ปีใหม่']],
  ])('%s', (_, text, width, height, lines) => {
    expect(linesOf(text, width, height)).toEqual(lines)
  })

  test('ends for a text that fits nowhere', () => {
    // The search halves its range 14 times and starts above zero, so even this ends.
    expect(fitText('x'.repeat(5000), widthOf, 10, 10).size).toBeGreaterThan(0)
  })
})
