import { calm } from '@server/generator/characters/face'
import { changed } from '@server/generator/characters/person'
import type { Vec } from '@server/generator/render/vector'
import { mix } from '@/platform/numbers'
import { as } from '../../cast'
import { ground } from '../../grounds'
import { photoOf, triedOn } from '../../people'
import { stacked } from '../../plate'
import { group, pictured, type Setting, shot } from '../../scene'
import type { Task } from '../../task'
import { inTurn, sparkles, thereAndBack, wiped } from '../../tricks'
import { clip, near, remembered, rosy, slim } from './kit'

export const beauty: Task[] = [
  clip('beauty1', 3, async () => {
    const before = await photoOf('leyla', 'selfie', { ...slim, face: 0.56 })
    const after = await triedOn(before, 'makeup/evening')
    return (share) => wiped(before, after, share)
  }),
  clip(
    'beauty3',
    3,
    async () => {
      const person = as('ada', { turn: { yaw: 0, pitch: 1, roll: 0 } })
      const meshes = await group([[person]])
      const backs = await ground(['#4b3a5c', '#1d1730'], slim.width, slim.height, 'disc')
      const frame = remembered(async (step) => {
        const turn = step * 2 * Math.PI
        const from: Vec = [-Math.cos(turn) * 1.1, 0.45 + 0.35 * Math.sin(turn), 0.75]
        const setting: Setting = {
          ...{ ...slim, colours: ['#8a5fb0', '#2a1f45'] as const, camera: near(1.25, 2.5) },
          lamps: { key: { from, colour: [2, 1.55, 1.1] }, above: [0.07, 0.06, 0.14], below: [0.05, 0.04, 0.09] },
        }
        const [x, y] = [180 - Math.cos(turn) * 132, 250 - Math.sin(turn) * 92 - 70]
        return stacked(backs, [
          shot(meshes, setting),
          `<radialGradient id="g"><stop stop-color="#fff6d8"/><stop offset=".25" stop-color="#ffd98a" stop-opacity=".75"/><stop offset="1" stop-color="#ffb84a" stop-opacity="0"/></radialGradient><circle cx="${x}" cy="${y}" r="46" fill="url(#g)"/><circle cx="${x}" cy="${y}" r="10" fill="#fff"/>`,
        ])
      }, 72)
      return frame
    },
    0.05,
  ),
  clip('facesculpt', 3, async () => {
    const ground_ = await ground(rosy, slim.width, slim.height, 'rings')
    const frame = remembered(async (step) => {
      const person = as('viktor', {
        beard: null,
        shape: {
          jaw: mix(3, -2.6, step),
          cheeks: mix(1.6, -1, step),
          chin: mix(-1, 1.2, step),
          nose: mix(1.4, -0.8, step),
        },
        turn: { yaw: 0, pitch: 0, roll: 0 },
      })
      const layer = shot(await group([[person]]), { ...slim, colours: rosy, camera: near(1.45, 3.5) })
      const pull = mix(0, 16, step)
      const arrows = [-1, 1]
        .map(
          (side) =>
            `<path d="M${180 + side * (152 - pull)} 322l${-side * 22} 0m${side * 9} -9l${-side * 9} 9l${side * 9} 9" />`,
        )
        .join('')
      return stacked(ground_, [
        layer,
        `<g fill="none" stroke="#fff" stroke-width="5" stroke-linecap="round" stroke-linejoin="round" opacity=".95">${arrows}</g>`,
      ])
    })
    return (share) => frame(thereAndBack(share, 0.1))
  }),
  clip(
    'eyes',
    3,
    async () => {
      const tones = ['#5a3520', '#2f8f6a', '#3f7fd0', '#8a5fc0']
      const plates = await Promise.all(
        tones.map((eyes, index) =>
          pictured(
            as('lena', {
              eyes,
              shape: { eyes: 0.6 + index * 0.5 },
              makeup: { lips: '#b84a50', lipStrength: 0.5, lids: '#8a4a38', lidStrength: 0.35, blush: 0.5, liner: 0.9 },
              turn: { yaw: 0, pitch: 0, roll: 0 },
            }),
            { ...slim, colours: rosy, form: 'disc', camera: near(2.3, 6) },
          ),
        ),
      )
      return (share) =>
        stacked(inTurn(plates, share), [
          `<g>${tones.map((tone, index) => `<circle cx="${84 + index * 64}" cy="490" r="${Math.floor(((share + 0.05) % 1) * 4) === index ? 24 : 17}" fill="${tone}" stroke="#fff" stroke-width="4"/>`).join('')}</g>`,
        ])
    },
    0.3,
  ),
  clip('teeth', 3, async () => {
    const person = as('kofi', {
      beard: null,
      mimic: { ...calm, smile: 1, open: 0.25 },
      turn: { yaw: 0, pitch: 4, roll: 0 },
    })
    const setting: Setting = { ...slim, colours: ['#bfeae4', '#3f9aa0'], form: 'disc', camera: near(2.6, -1.5) }
    const after = await pictured(person, setting)
    const before = await pictured(changed(person, { shape: { age: 27 }, teeth: '#c9a45c' }), setting)
    return async (share) =>
      stacked(
        await wiped(before, after, share),
        share > 0.3 && share < 0.72
          ? [
              sparkles(
                slim.width,
                slim.height,
                [
                  [0.4, 0.47, 0.1],
                  [0.58, 0.5, 0.07],
                ],
                share * 2,
              ),
            ]
          : [],
      )
  }),
]
