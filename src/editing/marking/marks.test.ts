/*
 * Checks which marks count after adding, stepping back and stepping forward, on a bare `Marks`
 * without any drawing. Two helpers build marks that differ just in what `shown` and `isEmpty` look
 * at.
 */
import { expect, it } from 'vitest'
import { type Mark, Marks, type MarkTool, type Thing } from '@/editing/marking/marks'

const stroke = (tool: MarkTool): Mark => ({ tool, points: [{ x: 0.5, y: 0.5 }], width: 0.1 })
/**
 * A share is enough here, since `Marks` never reads the thing's mask.
 */
const touched = (share: number, instead?: Mark): Mark => ({ ...stroke('touch'), thing: { share } as Thing, instead })

it('takes single marks back, and forgets them once something else is marked', () => {
  const marks = new Marks()
  const [one, two, three] = [stroke('brush'), stroke('lasso'), stroke('brush')]
  marks.add(one)
  marks.add(two)
  marks.stepBack()
  expect(marks.shown).toEqual([one])
  marks.stepForward()
  expect(marks.shown).toEqual([one, two])
  marks.stepBack()
  marks.add(three)
  expect([marks.shown, marks.canStepForward()]).toEqual([[one, three], false])
})

it('shows the part instead of the whole thing, and the whole again when that is taken back', () => {
  const marks = new Marks()
  const person = touched(0.4)
  // `instead` has to be the very object that was added, because `shown` looks it up by identity.
  const dress = touched(0.2, person)
  marks.add(person)
  marks.add(dress)
  expect(marks.shown).toEqual([dress])
  marks.stepBack()
  expect(marks.shown).toEqual([person])
})

it('has nothing marked when marks were only taken away', () => {
  const marks = new Marks()
  marks.add(stroke('erase'))
  // The eraser stroke is still in `shown`, but `isEmpty` looks for other tools.
  expect(marks.isEmpty).toBe(true)
  marks.add(stroke('brush'))
  expect(marks.isEmpty).toBe(false)
  // `shown` starts after the last mark that wipes, so none of the three is left until the step
  // back.
  marks.add({ ...stroke('erase'), wipes: true })
  expect(marks.isEmpty).toBe(true)
  marks.stepBack()
  expect(marks.isEmpty).toBe(false)
})
