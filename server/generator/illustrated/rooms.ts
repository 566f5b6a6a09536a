// Rooms that are known by what stands in them: school, library, stage, bathroom and so on.

import { outside, type Window } from '@server/generator/illustrated/inside'
import { own } from '@server/generator/illustrated/own'
import { boards, box, fade, glow, put, solid, times } from '@server/generator/illustrated/pen'
import { blend, type Place, type Wishes } from '@server/generator/illustrated/sky'

type RoomKind =
  | 'bedroom'
  | 'bathroom'
  | 'school'
  | 'library'
  | 'office'
  | 'stage'
  | 'hall'
  | 'gym'
  | 'hospital'
  | 'workshop'
  | 'church'
  | 'airport'
  | 'carriage'

interface Room {
  wall: string
  floor: string
  /** Where the wall ends; lower means that more of the floor is seen. */
  edge?: number
  /** Painted on the wall and before it. */
  /** Looks out into the country; in shares of the picture. */
  window?: Window
  things(room: Wishes & { at: (name: string, x: number, y: number, tall: number, colour?: string) => string }): string
  light?: string
}

/** Around the view out of a furnished room. */
const pane = ({ width: w, height: h }: Wishes, [x, y, wide, tall]: Window) => {
  return `<path d="M${w * (x + wide / 2)} ${h * y}v${h * tall}M${w * x} ${h * (y + tall * 0.45)}h${w * wide}" stroke="#fffaf0" stroke-width="${w * 0.011}"/>${box(w * x, h * y, w * wide, h * tall, 'none', `stroke="#fffaf0" stroke-width="${w * 0.02}"`)}`
}

const rooms: Record<RoomKind, Room> = {
  bedroom: {
    ...{ wall: '#b7c6e6', floor: '#b98a68' },
    window: [0.1, 0.12, 0.28, 0.3],
    things: (room) =>
      room.at('framed-picture', 0.56, 0.3, 0.11) +
      (room.has('bed', 'bunk', 'crib', 'cot', 'cradle') ? '' : room.at('bed', 0.74, 0.73, 0.24)) +
      room.at('lamp', 0.92, 0.72, 0.26),
  },
  bathroom: {
    ...{ wall: '#bfe3e6', floor: '#8fb6c2' },
    things: ({ width: w, height: h, at, has }) =>
      times(
        11,
        (one) =>
          `<path d="M${(w * one) / 10} 0V${h * 0.66}M0 ${(h * 0.66 * one) / 10}H${w}" stroke="#fff" stroke-opacity=".55" stroke-width="${w * 0.003}"/>`,
      ).join('') +
      at('mirror', 0.24, 0.4, 0.2) +
      at('lotion-bottle', 0.58, 0.42, 0.08) +
      at('soap', 0.68, 0.42, 0.05) +
      at('potted-plant', 0.8, 0.42, 0.12) +
      box(w * 0.52, h * 0.42, w * 0.36, h * 0.012, '#ffffff') +
      (has('bathtub', 'tub', 'bath', 'shower', 'toilet') ? '' : at('bathtub', 0.74, 0.76, 0.2)),
  },
  school: {
    ...{ wall: '#f3e2bd', floor: '#c69a6b' },
    things: ({ width: w, height: h, at }) =>
      box(
        w * 0.16,
        h * 0.14,
        w * 0.68,
        h * 0.33,
        '#2f6b58',
        `stroke="#a8703f" stroke-width="${w * 0.016}" rx="${w * 0.006}"`,
      ) +
      `<g fill="none" stroke="#f3f7f2" stroke-opacity=".8" stroke-width="${w * 0.006}" stroke-linecap="round" stroke-linejoin="round"><path d="M${w * 0.22} ${h * 0.27}l${w * 0.025} ${-h * 0.07}l${w * 0.025} ${h * 0.07}M${w * 0.231} ${h * 0.245}h${w * 0.028}"/><path d="M${w * 0.31} ${h * 0.27}v${-h * 0.07}q${w * 0.04} 0 ${w * 0.034} ${h * 0.018}q0 ${h * 0.016} ${-w * 0.034} ${h * 0.016}q${w * 0.044} 0 ${w * 0.04} ${h * 0.02}q0 ${h * 0.018} ${-w * 0.04} ${h * 0.016}"/><path d="M${w * 0.43} ${h * 0.212}q${-w * 0.04} ${-h * 0.024} ${-w * 0.042} ${h * 0.024}q${w * 0.002} ${h * 0.05} ${w * 0.042} ${h * 0.026}"/><path d="M${w * 0.6} ${h * 0.26}v${-h * 0.05}l${w * 0.035} ${-h * 0.03}l${w * 0.035} ${h * 0.03}v${h * 0.05}Z"/><circle cx="${w * 0.74}" cy="${h * 0.22}" r="${w * 0.02}"/></g>` +
      box(w * 0.16, h * 0.476, w * 0.68, h * 0.014, '#a8703f') +
      at('globe-showing-europe-africa', 0.92, 0.6, 0.1) +
      at('books', 0.08, 0.62, 0.09) +
      box(0, h * 0.6, w * 0.14, h * 0.08, '#b5763f') +
      box(w * 0.86, h * 0.6, w * 0.14, h * 0.08, '#b5763f'),
  },
  library: {
    ...{ wall: '#7a4a31', floor: '#9a6540' },
    things: ({ at }) =>
      times(5, (one) => at('bookshelf', 0.1 + one * 0.2, 0.7, 0.62)).join('') + at('lamp', 0.9, 0.76, 0.26),
    light: '#ffb45e',
  },
  office: {
    ...{ wall: '#dbe3ea', floor: '#8f9aa8' },
    window: [0.08, 0.12, 0.4, 0.32],
    things: (room) =>
      room.at('ten-oclock', 0.64, 0.26, 0.1) +
      room.at('table', 0.74, 0.76, 0.2, '#c99a6a') +
      room.at('desktop-computer', 0.74, 0.565, 0.12) +
      room.at('potted-plant', 0.95, 0.76, 0.24),
  },
  stage: {
    ...{ wall: '#4a1f3f', floor: '#b9773f', edge: 0.7 },
    things: ({ width: w, height: h }) =>
      times(
        9,
        (one) =>
          `<path d="M${(w * one) / 8 - w * 0.07} 0q${w * 0.02} ${h * 0.35} 0 ${h * 0.7}h${w * 0.14}q${-w * 0.02} ${-h * 0.35} 0 ${-h * 0.7}Z" fill="${one % 2 ? '#8f1f38' : '#a82a44'}"/>`,
      ).join('') +
      times(
        7,
        (one) =>
          `<path d="M${(w * one) / 6 - w * 0.09} 0h${w * 0.18}q${-w * 0.09} ${h * 0.17} ${-w * 0.18} 0Z" fill="#c23a52"/><path d="M${(w * one) / 6 - w * 0.09} 0q${w * 0.09} ${h * 0.17} ${w * 0.18} 0" stroke="#e0a92e" stroke-width="${h * 0.008}" fill="none"/>`,
      ).join('') +
      `<defs>${fade('spot', [
        [0, '#fff3c4', 0.6],
        [1, '#fff3c4', 0.08],
      ])}</defs>` +
      [0.2, 0.8]
        .map(
          (x) =>
            `<path d="M${w * x} ${-h * 0.05}L${w * (x + (0.5 - x) * 1.5)} ${h * 0.95}H${w * (x + (0.5 - x) * 0.4)}Z" fill="url(#spot)"/>`,
        )
        .join('') +
      `<ellipse cx="${w / 2}" cy="${h * 0.88}" rx="${w * 0.4}" ry="${h * 0.07}" fill="#fff3c4" opacity=".4"/>`,
    light: '#ffd98a',
  },
  hall: {
    ...{ wall: '#d9c3a0', floor: '#a5806a' },
    things: ({ width: w, height: h }) =>
      [0.08, 0.3, 0.7, 0.92]
        .map(
          (x) =>
            `${box(w * (x - 0.035), h * 0.08, w * 0.07, h * 0.6, '#efe2c8')}${box(w * (x + 0.012), h * 0.08, w * 0.023, h * 0.6, '#cdb792')}${box(w * (x - 0.05), h * 0.06, w * 0.1, h * 0.03, '#e0a92e')}${box(w * (x - 0.05), h * 0.66, w * 0.1, h * 0.03, '#e0a92e')}`,
        )
        .join('') +
      [0.19, 0.5, 0.81]
        .map(
          (x) =>
            `<path d="M${w * (x - 0.045)} ${h * 0.14}h${w * 0.09}v${h * 0.3}l${-w * 0.045} ${-h * 0.045}l${-w * 0.045} ${h * 0.045}Z" fill="#8f2f48"/><circle cx="${w * x}" cy="${h * 0.25}" r="${w * 0.022}" fill="#e0a92e"/>`,
        )
        .join('') +
      `<path d="M${w * 0.4} ${h * 0.68}H${w * 0.6}L${w * 0.78} ${h * 1.02}H${w * 0.22}Z" fill="#a8283a"/>`,
    light: '#ffd98a',
  },
  church: {
    ...{ wall: '#d9cdb9', floor: '#a98f78' },
    things: ({ width: w, height: h, at }) =>
      [0.2, 0.5, 0.8]
        .map((x, one) => {
          const [wide, low, high] = one === 1 ? [0.1, 0.46, 0.07] : [0.075, 0.46, 0.14]
          const arch = `M${w * (x - wide)} ${h * low}V${h * (high + 0.12)}Q${w * (x - wide)} ${h * (high + 0.03)} ${w * x} ${h * high}Q${w * (x + wide)} ${h * (high + 0.03)} ${w * (x + wide)} ${h * (high + 0.12)}V${h * low}Z`
          const panes = times(24, (pane) => {
            const [column, row] = [pane % 4, Math.floor(pane / 4)]
            const fill = ['#d8604f', '#f0bf4c', '#4f8fc9', '#58a87a', '#8b6cc0'][(column * 3 + row * 2) % 5]!
            return box(w * (x - wide + (column * wide) / 2), h * (high + row * 0.07), (w * wide) / 2, h * 0.07, fill)
          })
          return `<clipPath id="arch${one}"><path d="${arch}"/></clipPath><g clip-path="url(#arch${one})" stroke="#4a4048" stroke-width="${w * 0.004}">${panes.join('')}</g><path d="${arch}" fill="none" stroke="#f3eadb" stroke-width="${w * 0.016}"/>`
        })
        .join('') +
      [0.35, 0.65].map((x) => at('candle', x, 0.7, 0.14)).join('') +
      `<path d="M${w * 0.42} ${h * 0.68}H${w * 0.58}L${w * 0.74} ${h * 1.02}H${w * 0.26}Z" fill="#9c3042"/>`,
    light: '#ffe0a8',
  },
  airport: {
    ...{ wall: '#d5dfe6', floor: '#aeb8c2' },
    window: [0.06, 0.1, 0.88, 0.4],
    things: (room) =>
      room.at('airplane', 0.68, 0.42, 0.24) +
      times(4, (one) => room.at('armchair', 0.1 + one * 0.11, 0.72, 0.13, '#4f78a8')).join('') +
      room.at('luggage', 0.9, 0.76, 0.15),
  },
  carriage: {
    ...{ wall: '#e6e0d2', floor: '#8f8a94' },
    window: [0.14, 0.14, 0.72, 0.34],
    things: ({ width: w, height: h, at }) =>
      `<path d="M0 ${h * 0.06}H${w}" stroke="#b9bcc4" stroke-width="${h * 0.016}"/>${[0.24, 0.42, 0.6, 0.78].map((x) => `<path d="M${w * x} ${h * 0.06}v${h * 0.05}" stroke="#8a8f9c" stroke-width="${h * 0.007}"/><circle cx="${w * x}" cy="${h * 0.135}" r="${h * 0.024}" fill="none" stroke="#e08a3c" stroke-width="${h * 0.01}"/>`).join('')}` +
      [0.1, 0.9].map((x) => at('armchair', x, 0.78, 0.3, '#3f6f9a')).join(''),
  },
  gym: {
    ...{ wall: '#e9d3ad', floor: '#d69a5c' },
    things: ({ width: w, height: h, at }) =>
      [0.04, 0.76]
        .map(
          (x) =>
            box(w * x, h * 0.12, w * 0.2, h * 0.56, '#b5763f') +
            times(11, (one) => box(w * (x + 0.01), h * (0.14 + one * 0.05), w * 0.18, h * 0.014, '#f3e2c6')).join(''),
        )
        .join('') +
      box(w * 0.38, h * 0.16, w * 0.24, h * 0.17, '#ffffff', `stroke="#d8433a" stroke-width="${w * 0.008}"`) +
      `<path d="M${w * 0.45} ${h * 0.34}h${w * 0.1}l${-w * 0.015} ${h * 0.09}h${-w * 0.07}Z" fill="none" stroke="#f4f4f2" stroke-width="${w * 0.004}"/><path d="M${w * 0.44} ${h * 0.34}h${w * 0.12}" stroke="#e8672a" stroke-width="${w * 0.011}"/><path d="M0 ${h * 0.8}Q${w / 2} ${h * 0.7} ${w} ${h * 0.8}" stroke="#fff" stroke-opacity=".6" stroke-width="${w * 0.008}" fill="none"/>` +
      at('basketball', 0.3, 0.76, 0.07),
  },
  hospital: {
    ...{ wall: '#d8ecec', floor: '#a9c4c8' },
    window: [0.08, 0.12, 0.26, 0.28],
    things: (room) =>
      box(room.width * 0.5, room.height * 0.16, room.width * 0.12, room.height * 0.04, '#e0483e') +
      box(room.width * 0.54, room.height * 0.12, room.width * 0.04, room.height * 0.12, '#e0483e') +
      room.at('bed', 0.76, 0.76, 0.26) +
      room.at('potted-plant', 0.1, 0.74, 0.2),
  },
  workshop: {
    ...{ wall: '#a99a86', floor: '#8a8078' },
    things: ({ width: w, height: h, at, has }) =>
      box(w * 0.1, h * 0.12, w * 0.8, h * 0.3, '#c9a274', `rx="${w * 0.01}"`) +
      (has('laboratory', 'lab', 'potion', 'scientist', 'experiment')
        ? ['test-tube', 'magnifying-glass-tilted-left', 'jar', 'microscope', 'test-tube']
        : has('studio', 'artist', 'painter')
          ? ['paintbrush', 'artist-palette', 'framed-picture', 'pencil', 'paintbrush']
          : ['hammer', 'wrench', 'carpentry-saw', 'screwdriver', 'paintbrush']
      )
        .map((name, one) => at(name, 0.2 + one * 0.15, 0.34, 0.15))
        .join('') +
      box(w * 0.04, h * 0.57, w * 0.92, h * 0.03, '#d69a5c') +
      box(w * 0.08, h * 0.6, w * 0.05, h * 0.16, '#8a5630') +
      box(w * 0.87, h * 0.6, w * 0.05, h * 0.16, '#8a5630') +
      at('toolbox', 0.2, 0.575, 0.1) +
      at('light-bulb', 0.82, 0.575, 0.09),
  },
}

export function furnished(wishes: Wishes, kind: RoomKind): Place {
  const { width: w, height: h, light } = wishes
  const { wall, floor, edge = 0.68, window, things, light: lamp } = rooms[kind]
  const dim = light.lamps || light.weather !== 'clear' ? 0.24 : 0
  const at = (name: string, x: number, y: number, tall: number, colour?: string) => {
    const drawing = own[name]?.(colour, light.lamps)
    return drawing
      ? `<g transform="translate(${w * x} ${h * y}) scale(${(h * tall) / drawing.height})">${drawing.svg}</g>`
      : put(name, { x: w * x, y: h * y, height: h * tall, colour })
  }
  const back = [
    `<defs>${fade('wall', [
      [0, blend(wall, '#2a2050', dim + 0.08)],
      [1, blend(wall, '#2a2050', dim)],
    ])}${fade('floor', [
      [0, blend(floor, '#2a2050', dim + 0.12)],
      [1, blend(floor, '#2a2050', dim)],
    ])}</defs>`,
    box(0, 0, w, h, 'url(#wall)'),
    box(0, h * edge, w, h * 0.4, 'url(#floor)'),
    kind === 'bathroom' || kind === 'hospital' ? '' : boards(wishes, edge),
    box(0, h * (edge - 0.008), w, h * 0.014, blend(wall, '#ffffff', 0.5)),
    window ? '<!--view-->' : '',
    solid((window ? pane(wishes, window) : '') + things({ ...wishes, at })),
  ]
  return {
    back: back.join(''),
    country: window && outside(wishes, window),
    ...{ floor: 0.9, horizon: edge, inside: true, room: 0.64, flips: window !== undefined },
    lights: glow(w * 0.5, h * 0.25, h * 0.7, lamp ?? '#fff0c0', lamp ? 0.32 : 0.22),
  }
}
