// Which drawings of the collection go into new pictures.

/** A skin's name inside that of a drawing. */
export const tones = /-(medium-light|medium-dark|medium|light|dark)-skin-tone/

/** What no word asks for, but places and people are furnished with. */
export const furnishing =
  `bread herb jar potted-plant honey-pot teapot salt couch-and-lamp framed-picture fire robot man-astronaut
  shell glowing-star paw-prints blossom tulip rose sunflower rock maple-leaf fallen-leaf books world-map
  chair television microphone basketball sparkles artist-palette party-hat`.split(/\s+/)

/** What a wished colour replaces, where it isn't the colour that covers most: a rocket's hull and not its flame. */
export const paintedHues: Record<string, number> = { rocket: 200 }

/** A thing out of a drawing that shows more: which of its outermost shapes stay, and what is added or recoloured. */
export interface Part {
  of: string
  shapes: number[]
  more?: string
  colours?: Record<string, string>
}

const span = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => from + index)

export const onlyParts: Record<string, Part> = {
  'golden-retriever': { of: 'guide-dog', shapes: [0, 1, 2, 3, 5, 6, 7] },
  'german-shepherd': { of: 'service-dog', shapes: [0, 1, ...span(4, 11)] },
  starfish: { of: 'beach-with-umbrella', shapes: [4, 5] },
  daisy: {
    of: 'blossom',
    shapes: [0, 3, 4, 5, 6],
    colours: {
      '#ffd655': '#fff',
      '#ffd450': '#fff',
      '#ffd042': '#fbfcfd',
      '#fec82b': '#f4f6f8',
      '#febe0a': '#e9edf1',
      '#febb01': '#e4e9ee',
    },
  },
  lamp: {
    of: 'couch-and-lamp',
    shapes: [0, 1, 2],
    more: '<path fill="#a65f3e" d="M84 82c0-5 6-7 13.8-7s13.8 2 13.8 7z"/>',
  },
  sofa: { of: 'couch-and-lamp', shapes: span(3, 15) },
  pumpkin: { of: 'jack-o-lantern', shapes: [0, 1, 2] },
  plate: { of: 'fork-and-knife-with-plate', shapes: span(0, 3) },
  fork: { of: 'fork-and-knife', shapes: span(0, 3) },
  'magic-lamp': { of: 'genie', shapes: span(26, 29) },
  // Without the night behind them, so that ours shows.
  'shooting-star': { of: 'shooting-star', shapes: [1, 2, 4, 5, 6] },
  fireworks: { of: 'fireworks', shapes: span(1, 99) },
  sparkler: { of: 'sparkler', shapes: span(1, 4) },
  skyscrapers: { of: 'cityscape', shapes: [1] },
  subway: { of: 'metro', shapes: span(2, 23) },
  bridge: { of: 'bridge-at-night', shapes: [2, 3, ...span(7, 15)] },
  'tennis-ball': { of: 'tennis', shapes: span(7, 9) },
  'tennis-racket': { of: 'tennis', shapes: span(0, 6) },
  surfboard: { of: 'man-surfing', shapes: [3, 4, 6] },
  snowboard: { of: 'snowboarder', shapes: [0, 1] },
  barbell: { of: 'person-lifting-weights', shapes: [...span(3, 9), 24, 25] },
  'cowboy-hat': { of: 'cowboy-hat-face', shapes: [0, 9, 10] },
  'santa-hat': { of: 'santa-claus', shapes: [0, 1, 12] },
  'chef-hat': { of: 'cook', shapes: [11, 12, 13] },
  'witch-hat': { of: 'mage', shapes: [1, 17, 18, 19] },
  'party-hat': { of: 'partying-face', shapes: [16, 17, 18] },
  beret: { of: 'artist', shapes: span(31, 35) },
  'police-cap': { of: 'police-officer', shapes: span(27, 30) },
  'captain-hat': { of: 'pilot', shapes: span(21, 25) },
  'hard-hat': { of: 'construction-worker', shapes: span(20, 24) },
}
