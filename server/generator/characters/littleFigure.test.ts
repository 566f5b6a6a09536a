import { littleFigureOf } from '@server/generator/characters/littleFigure'
import type { KnownPerson } from '@server/generator/faces/knownPerson'
import { expect, it } from 'vitest'

it.each([
  ['bent back', { yaw: -22, pitch: 39, roll: 32 }],
  ['in profile', { yaw: 64, pitch: 2, roll: 0 }],
])('makes no figure of a head %s, whose face would be a guess', async (_, turn) => {
  const sitter = { headTurn: () => turn } as unknown as KnownPerson
  await expect(littleFigureOf(sitter, 1)).rejects.toMatchObject({ errorCode: 'turned_face' })
})
