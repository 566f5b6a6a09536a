import { atAge } from '@server/generator/characters/age'
import { calm, type Mimic } from '@server/generator/characters/face'
import { type Changes, changed, type Person } from '@server/generator/characters/person'
import { portraitCamera } from '@server/generator/characters/portrait'
import type { Light } from '@server/generator/render/colour'
import type { Lamps } from '@server/generator/render/picture'
import { smooth, type Turn, type Vec } from '@server/generator/render/vector'
import { as, cast, type Name } from '../../cast'
import type { View } from '../../grounds'
import type { Setting } from '../../scene'
import { falling, sparkles, thereAndBack } from '../../tricks'

export const size = { width: 320, height: 426 }
export const root = 'assets/motion/'

/** What happens at a moment of the loop; all of it comes back to its start. */
export interface Moment {
  people: readonly (readonly [Person, Vec?])[]
  wind?: number
  camera?: Setting['camera']
  lamps?: Partial<Lamps>
  over?: string
}

export interface Motion {
  name: string
  prompt: string
  /** Photos that it needs. */
  photos: 0 | 1 | 2
  setting?: Partial<Setting> & Pick<Setting, 'colours'>
  at?: (turn: number, share: number) => Moment
  /** A place that moves by itself. */
  place?: View
  poster?: number
}

const one = (who: Name, mimic: Partial<Mimic>, turn: Partial<Turn> = {}, changes: Changes = {}): Person =>
  as(who, { ...changes, mimic: { ...calm, ...mimic }, turn: { yaw: 0, pitch: 1, roll: 0, ...turn } })
const alone = (person: Person, more: Omit<Moment, 'people'> = {}): Moment => ({ people: [[person]], ...more })
const blink = (turn: number, when = 0) => Math.max(0, Math.cos(turn - when)) ** 60
const wave = Math.sin
const lit = (
  from: Vec,
  colour: Light,
  above: Light = [0.08, 0.08, 0.14],
  below: Light = [0.06, 0.05, 0.09],
): Partial<Lamps> => ({ key: { from, colour }, above, below })

export const shelves: Record<string, { title: string; subtitle: string; motions: Record<string, Motion> }> = {
  alive: {
    title: 'Living portraits|Lebendige Porträts|Portraits vivants|Retratos vivos|Ritratti vivi|Retratos vivos',
    subtitle:
      'One photo, one moment of life|Ein Foto, ein Augenblick Leben|Une photo, un instant de vie|Una foto, un instante de vida|Una foto, un istante di vita|Uma foto, um instante de vida',
    motions: {
      smile: {
        name: 'Warm smile|Warmes Lächeln|Sourire chaleureux|Sonrisa cálida|Sorriso caldo|Sorriso caloroso',
        prompt: 'The person starts to smile warmly',
        photos: 1,
        setting: { colours: ['#ffe0b8', '#e8895a'], form: 'disc' },
        at: (turn, share) =>
          alone(
            one(
              'maya',
              { smile: 0.05 + 0.9 * thereAndBack(share), blink: blink(turn, 5.4) },
              { roll: wave(turn) * 3, yaw: 6 },
            ),
          ),
        poster: 0.5,
      },
      wink: {
        name: 'Wink|Zwinkern|Clin d’œil|Guiño|Occhiolino|Piscadela',
        prompt: 'The person winks at the camera',
        photos: 1,
        setting: { colours: ['#d8e8ff', '#5a8ae0'], form: 'rings' },
        at: (_, share) =>
          alone(
            one(
              'tom',
              {
                smile: 0.6 + 0.3 * thereAndBack(share),
                wink: smooth(0.34, 0.44, share) * (1 - smooth(0.56, 0.66, share)),
              },
              { roll: -6 * thereAndBack(share), yaw: 4 },
            ),
          ),
        poster: 0.5,
      },
      laugh: {
        name: 'Big laugh|Lautes Lachen|Grand éclat de rire|Gran carcajada|Grande risata|Gargalhada',
        prompt: 'The person laughs out loud',
        photos: 1,
        setting: { colours: ['#fff0a8', '#f0983a'], form: 'rays' },
        at: (turn, share) => {
          const way = thereAndBack(share)
          return alone(
            one(
              'ada',
              { smile: 0.5 + 0.5 * way, open: way * (0.55 + 0.25 * wave(turn * 6)), blink: way * 0.45 },
              { pitch: way * 8 + wave(turn * 6) * way * 2, roll: way * 5 },
            ),
          )
        },
        poster: 0.5,
      },
      surprise: {
        name: 'Surprise|Überraschung|Surprise|Sorpresa|Sorpresa|Surpresa',
        prompt: 'The person is happily surprised',
        photos: 1,
        setting: { colours: ['#ffd8e8', '#d85a90'], form: 'rays' },
        at: (_, share) => {
          const way = smooth(0.25, 0.38, share) * (1 - smooth(0.78, 0.95, share))
          return alone(
            one('lena', { smile: 0.4 + 0.2 * way, open: way * 0.9, brow: way * 1.6 }, { pitch: way * 4, yaw: 5 }),
          )
        },
        poster: 0.5,
      },
      nod: {
        name: 'Yes!|Ja!|Oui !|¡Sí!|Sì!|Sim!',
        prompt: 'The person nods and smiles',
        photos: 1,
        setting: { colours: ['#d4f4e8', '#3aa08a'], form: 'disc' },
        at: (turn) => alone(one('emil', { smile: 0.7, blink: blink(turn, 2) }, { pitch: wave(turn * 2) * 9 })),
      },
      look: {
        name: 'Look around|Umschauen|Regard autour|Mirar alrededor|Sguardo intorno|Olhar ao redor',
        prompt: 'The person looks around curiously',
        photos: 1,
        setting: { colours: ['#e8dcff', '#8466d8'], form: 'arch' },
        at: (turn) =>
          alone(
            one(
              'nia',
              { smile: 0.6, look: [wave(turn) * 1.1, 0], brow: 0.4 },
              { yaw: wave(turn - 0.5) * 24, roll: wave(turn) * 4 },
            ),
          ),
      },
    },
  },
  air: {
    title:
      'Something in the air|Es liegt was in der Luft|Quelque chose dans l’air|Algo en el aire|Qualcosa nell’aria|Algo no ar',
    subtitle:
      'Wind, snow and confetti|Wind, Schnee und Konfetti|Vent, neige et confettis|Viento, nieve y confeti|Vento, neve e coriandoli|Vento, neve e confete',
    motions: {
      wind: {
        name: 'Sea breeze|Meeresbrise|Brise marine|Brisa marina|Brezza marina|Brisa do mar',
        prompt: 'Wind moves the hair',
        photos: 1,
        setting: { colours: ['#d8f0ff', '#5aa0d0'], view: { place: 'sea', time: 'day', seed: 6 } },
        at: (turn) =>
          alone(one('ines', { smile: 0.6, blink: blink(turn, 4) }, { yaw: -12, roll: wave(turn) * 2 }), {
            wind: 1.6 + wave(turn) * 1.5 + wave(turn * 2 + 1) * 0.7,
          }),
      },
      snow: {
        name: 'First snow|Erster Schnee|Première neige|Primera nieve|Prima neve|Primeira neve',
        prompt: 'Snow falls softly around the person',
        photos: 1,
        setting: { colours: ['#e4eeff', '#7a98c8'], view: { place: 'snow', time: 'day', seed: 21 } },
        at: (turn, share) =>
          alone(
            one(
              'yuki',
              { smile: 0.6, look: [0, 0.5], blink: blink(turn, 3) },
              { pitch: 5 + wave(turn) * 3, yaw: 8 },
              {
                outfit: 'turtleneck',
                clothes: ['#c8302a', '#fff'],
                headwear: { kind: 'beanie', colours: ['#f4efe6', '#c8302a'] },
              },
            ),
            {
              camera: portraitCamera(0.9, [0, 2, 0]),
              over: falling(size.width, size.height, share, ['#fff'], 60, 0.012),
            },
          ),
      },
      confetti: {
        name: 'Party time|Partyzeit|C’est la fête|Hora de fiesta|Si fa festa|Hora da festa',
        prompt: 'Confetti rains down and the person cheers',
        photos: 1,
        setting: { colours: ['#ffc8e0', '#a83a90'], form: 'rays' },
        at: (turn, share) =>
          alone(
            one(
              'kofi',
              { smile: 1, open: 0.2 + 0.15 * wave(turn * 2), brow: 0.5 },
              { roll: wave(turn * 2) * 5, yaw: wave(turn) * 8 },
            ),
            {
              over: falling(
                size.width,
                size.height,
                share,
                ['#ffd166', '#25c0c8', '#fff', '#ff6f91', '#7b5cff'],
                46,
                0.016,
                'confetti',
              ),
            },
          ),
      },
      petals: {
        name: 'Cherry blossom|Kirschblüte|Cerisiers en fleurs|Flor de cerezo|Fiori di ciliegio|Flor de cerejeira',
        prompt: 'Cherry petals drift past the person',
        photos: 1,
        setting: { colours: ['#fff0f4', '#e8a0b4'], form: 'disc' },
        at: (turn, share) =>
          alone(
            one(
              'mei',
              { smile: 0.55, blink: blink(turn, 5) },
              { yaw: -6 + wave(turn) * 6, roll: 3 },
              { costume: 'kimono', clothes: ['#2f5f9a', '#f6d6cf'] },
            ),
            {
              wind: wave(turn),
              over: falling(size.width, size.height, share, ['#ffc4d4', '#ffdfe8', '#f59ab4'], 30, 0.013, 'confetti'),
            },
          ),
      },
      magic: {
        name: 'Stardust|Sternenstaub|Poussière d’étoiles|Polvo de estrellas|Polvere di stelle|Poeira estelar',
        prompt: 'Sparkling lights dance around the person',
        photos: 1,
        setting: { colours: ['#b8a8ff', '#2a1f5c'], form: 'disc' },
        at: (turn, share) =>
          alone(one('priya', { smile: 0.6, look: [wave(turn) * 0.6, 0.2] }, { yaw: wave(turn) * 10 }), {
            over: sparkles(
              size.width,
              size.height,
              [
                [0.14, 0.2, 0.09],
                [0.84, 0.16, 0.12],
                [0.2, 0.5, 0.06],
                [0.88, 0.46, 0.08],
                [0.5, 0.06, 0.07],
                [0.1, 0.76, 0.08],
                [0.8, 0.72, 0.06],
              ],
              share,
              '#fff3c8',
            ),
          }),
      },
    },
  },
  camera: {
    title:
      'Camera moves|Kamerafahrten|Mouvements de caméra|Movimientos de cámara|Movimenti di camera|Movimentos de câmera',
    subtitle:
      'Depth for any picture|Tiefe für jedes Bild|De la profondeur pour chaque image|Profundidad para cualquier imagen|Profondità per ogni immagine|Profundidade para qualquer imagem',
    motions: {
      orbit: {
        name: 'Orbit|Umkreisen|Orbite|Órbita|Orbita|Órbita',
        prompt: 'The camera circles around the person',
        photos: 1,
        setting: { colours: ['#ffd4b0', '#b0507a'], view: { place: 'canyon', time: 'sunset', seed: 3 } },
        at: (turn) =>
          alone(one('omar', { smile: 0.5 }), {
            camera: { eye: [wave(turn) * 46, 4, Math.cos(wave(turn) * 0.4) * 116], target: [0, -1, -4], opening: 42 },
          }),
      },
      push: {
        name: 'Closer|Näher|Plus près|Más cerca|Più vicino|Mais perto',
        prompt: 'The camera slowly moves closer',
        photos: 1,
        setting: { colours: ['#e0ecff', '#6a88c8'], view: { place: 'city', time: 'night', seed: 4 } },
        at: (turn, share) => {
          const way = thereAndBack(share, 0.05)
          return alone(one('sam', { smile: 0.5 + 0.3 * way, blink: blink(turn, 1) }, { yaw: 6 }), {
            camera: portraitCamera(0.72 + way * 0.85, [0, 2 + way * 2, 0]),
          })
        },
      },
      rise: {
        name: 'Rising shot|Kamera steigt|Plan ascendant|Plano ascendente|Ripresa in salita|Plano subindo',
        prompt: 'The camera rises above the person',
        photos: 1,
        setting: { colours: ['#f4ecd0', '#90a860'], view: { place: 'meadow', time: 'day', seed: 17 } },
        at: (turn) =>
          alone(one('leo', { smile: 0.8, look: [0, 0.6 * wave(turn)] }, { pitch: 4 + wave(turn) * 9 }), {
            camera: { eye: [0, 8 + wave(turn) * 34, 112], target: [0, 0, -4], opening: 42 },
          }),
      },
      sway: {
        name: 'Handheld|Handkamera|Caméra à l’épaule|Cámara en mano|Camera a mano|Câmera na mão',
        prompt: 'The camera sways as if held by hand',
        photos: 1,
        setting: { colours: ['#d8f0e8', '#4f9a98'], view: { place: 'forest', time: 'day', seed: 7 } },
        at: (turn) =>
          alone(one('zara', { smile: 0.6, blink: blink(turn, 4.4) }, { yaw: 4 }), {
            camera: {
              eye: [wave(turn) * 20, 5 + wave(turn * 2) * 8, 116],
              target: [wave(turn) * 2.4, -1 + wave(turn * 2) * 1.4, -4],
              opening: 41,
            },
          }),
      },
    },
  },
  light: {
    title: 'Play of light|Lichtspiel|Jeu de lumière|Juego de luces|Gioco di luci|Jogo de luz',
    subtitle:
      'The same face, a new mood|Das gleiche Gesicht, neue Stimmung|Le même visage, une autre humeur|La misma cara, otro ambiente|Lo stesso volto, un’altra atmosfera|O mesmo rosto, outro clima',
    motions: {
      disco: {
        name: 'Disco|Disco|Disco|Disco|Discoteca|Discoteca',
        prompt: 'Coloured disco lights move over the face',
        photos: 1,
        setting: { colours: ['#7a5ad8', '#1c1238'], form: 'disc' },
        at: (turn) =>
          alone(one('ada', { smile: 0.9 }, { yaw: wave(turn * 2) * 10, roll: wave(turn * 2) * 5 }), {
            lamps: {
              ...lit(
                [wave(turn), 0.5, 0.8],
                [1.1 + 0.8 * wave(turn), 0.9 + 0.7 * wave(turn + 2.1), 1.1 + 0.8 * wave(turn + 4.2)],
              ),
              rim: { from: [-wave(turn), 0.4, -0.6], colour: [0.2, 1.4, 1.6] },
            },
          }),
      },
      candle: {
        name: 'Candlelight|Kerzenlicht|À la bougie|A la luz de una vela|A lume di candela|À luz de velas',
        prompt: 'Warm candlelight flickers on the face',
        photos: 1,
        setting: { colours: ['#8a4a28', '#1f0f10'], form: 'disc' },
        at: (turn) => {
          const flame = 1.5 + 0.16 * wave(turn * 7) + 0.12 * wave(turn * 11)
          return alone(one('rosa', { smile: 0.6, blink: blink(turn, 2) }, { yaw: 8, roll: 2 }), {
            lamps: lit(
              [-0.5 + 0.06 * wave(turn * 5), -0.35, 0.9],
              [flame, flame * 0.58, flame * 0.24],
              [0.1, 0.07, 0.09],
            ),
          })
        },
      },
      sunrise: {
        name: 'Sunrise|Sonnenaufgang|Lever du soleil|Amanecer|Alba|Nascer do sol',
        prompt: 'The sun rises and lights up the face',
        photos: 1,
        setting: { colours: ['#ffd0a0', '#b05a6a'], view: { place: 'sea', time: 'dawn', seed: 8 } },
        at: (turn, share) => {
          const way = thereAndBack(share, 0.04)
          return alone(one('dario', { smile: 0.3 + 0.5 * way, blink: blink(turn, 5.6) }, { yaw: -10 }), {
            lamps: lit(
              [-1, -0.1 + way * 0.8, 0.5 + way * 0.3],
              [0.4 + way * 1.5, 0.22 + way * 1.05, 0.18 + way * 0.6],
              [0.16, 0.15, 0.26],
              [0.12, 0.08, 0.12],
            ),
          })
        },
      },
      neon: {
        name: 'Neon signs|Neonreklame|Enseignes au néon|Letreros de neón|Insegne al neon|Letreiros neon',
        prompt: 'Pink and blue neon signs light the face in turn',
        photos: 1,
        setting: { colours: ['#ff5ac8', '#14103a'], view: { place: 'city', time: 'night', seed: 17 } },
        at: (turn) => {
          const way = 0.5 + 0.5 * wave(turn)
          return alone(one('mei', { smile: 0.4 }, { yaw: wave(turn) * 9 }), {
            lamps: {
              ...lit([-1, 0.2, 0.7], [0.3 + 1.5 * way, 0.12 + 0.2 * way, 0.5 + 0.7 * way], [0.07, 0.06, 0.16]),
              rim: { from: [1, 0.2, -0.1], colour: [0.1, 1.6 - way, 2 - way] },
            },
          })
        },
      },
    },
  },
  time: {
    title: 'Through time|Durch die Zeit|À travers le temps|A través del tiempo|Attraverso il tempo|Através do tempo',
    subtitle:
      'A whole life in three seconds|Ein ganzes Leben in drei Sekunden|Toute une vie en trois secondes|Toda una vida en tres segundos|Una vita in tre secondi|Uma vida inteira em três segundos',
    motions: {
      older: {
        name: 'Growing old|Älter werden|Vieillir|Hacerse mayor|Invecchiare|Envelhecer',
        prompt: 'The person grows older and younger again',
        photos: 1,
        setting: { colours: ['#f4e0c0', '#b88a58'], form: 'arch' },
        at: (_, share) => alone(changed(atAge(cast.ines, 24 + 54 * thereAndBack(share, 0.08)), {})),
        poster: 0.5,
      },
      younger: {
        name: 'Young again|Wieder jung|Redevenir jeune|Joven otra vez|Di nuovo giovane|Jovem de novo',
        prompt: 'The person turns into a child and back',
        photos: 1,
        setting: { colours: ['#d4f0ff', '#4a9ac8'], form: 'disc' },
        at: (_, share) => alone(atAge({ ...cast.viktor, beard: null }, 30 - 24 * thereAndBack(share, 0.08))),
        poster: 0.5,
      },
      colours: {
        name: 'New hair|Neue Haare|Nouveaux cheveux|Pelo nuevo|Nuovi capelli|Cabelo novo',
        prompt: 'The hair changes through all colours',
        photos: 1,
        setting: { colours: ['#fff4d8', '#f0b060'], form: 'rings' },
        at: (turn) => {
          const tone = (shift: number) =>
            Math.round(150 + 95 * wave(turn + shift))
              .toString(16)
              .padStart(2, '0')
          const deep = (shift: number) =>
            Math.round(60 + 46 * wave(turn + shift))
              .toString(16)
              .padStart(2, '0')
          return alone(
            one(
              'yuki',
              { smile: 0.7, blink: blink(turn, 3) },
              { yaw: wave(turn) * 8 },
              {
                hair: {
                  style: 'bob',
                  dark: `#${deep(0)}${deep(2.1)}${deep(4.2)}`,
                  light: `#${tone(0)}${tone(2.1)}${tone(4.2)}`,
                  grey: 0,
                },
              },
            ),
          )
        },
      },
    },
  },
  together: {
    title: 'The two of you|Ihr zwei|Vous deux|Vosotros dos|Voi due|Vocês dois',
    subtitle:
      'Two photos meet|Zwei Fotos treffen sich|Deux photos se rencontrent|Dos fotos se encuentran|Due foto si incontrano|Duas fotos se encontram',
    motions: {
      lean: {
        name: 'Cheek to cheek|Wange an Wange|Joue contre joue|Mejilla con mejilla|Guancia a guancia|Rosto colado',
        prompt: 'The two people lean towards each other and smile',
        photos: 2,
        setting: { colours: ['#ffd8dc', '#d8607a'], form: 'disc' },
        at: (turn, share) => {
          const way = thereAndBack(share)
          return {
            people: [
              [
                one('lena', { smile: 0.5 + 0.4 * way, blink: blink(turn, 3.2) }, { yaw: 10 * way, roll: -9 * way }),
                [-13 + 3.6 * way, -2, 2],
              ],
              [one('tom', { smile: 0.5 + 0.4 * way }, { yaw: -10 * way, roll: 9 * way }), [13 - 3.6 * way, 0.5, -2]],
            ],
            camera: portraitCamera(0.74, [0, 1, 0]),
          }
        },
        poster: 0.5,
      },
      glance: {
        name: 'A glance|Ein Blick|Un regard|Una mirada|Uno sguardo|Um olhar',
        prompt: 'The two people turn and look at each other',
        photos: 2,
        setting: { colours: ['#ffe4b0', '#c87a4a'], view: { place: 'meadow', time: 'sunset', seed: 3 } },
        at: (_, share) => {
          const way = thereAndBack(share)
          return {
            people: [
              [one('rosa', { smile: 0.5 + 0.4 * way, look: [way, 0] }, { yaw: 34 * way }), [-11, -2, 1]],
              [one('emil', { smile: 0.6 + 0.3 * way, look: [-way, 0] }, { yaw: -34 * way }), [11, 0, -1]],
            ],
            camera: portraitCamera(0.74, [0, 1, 0]),
          }
        },
        poster: 0.5,
      },
      dance: {
        name: 'Dance together|Tanzt zusammen|Dansez ensemble|Bailad juntos|Ballate insieme|Dancem juntos',
        prompt: 'The two people dance side by side',
        photos: 2,
        setting: { colours: ['#c8b8ff', '#5a3fb8'], form: 'rays' },
        at: (turn) => ({
          people: [
            [
              one('ada', { smile: 1, open: 0.15 }, { roll: wave(turn * 2) * 9, yaw: wave(turn) * 12 }),
              [-10.5 + wave(turn * 2) * 1.6, Math.abs(wave(turn * 2)) * 2 - 2, 1],
            ],
            [
              one('kofi', { smile: 1 }, { roll: -wave(turn * 2) * 9, yaw: wave(turn) * 12 }),
              [10.5 - wave(turn * 2) * 1.6, Math.abs(wave(turn * 2 + 1.57)) * 2, -1],
            ],
          ],
          camera: portraitCamera(0.74, [0, 1, 0]),
        }),
      },
    },
  },
  places: {
    title:
      'Places that move|Orte in Bewegung|Lieux en mouvement|Lugares en movimiento|Luoghi in movimento|Lugares em movimento',
    subtitle:
      'For photos without people|Für Fotos ohne Menschen|Pour les photos sans personne|Para fotos sin personas|Per foto senza persone|Para fotos sem pessoas',
    motions: {
      waves: {
        name: 'Open sea|Offenes Meer|Pleine mer|Mar abierto|Mare aperto|Mar aberto',
        prompt: 'The waves of the sea roll in',
        photos: 0,
        place: { place: 'sea', time: 'sunset', seed: 4 },
      },
      clouds: {
        name: 'Drifting clouds|Ziehende Wolken|Nuages qui passent|Nubes que pasan|Nuvole in cammino|Nuvens passando',
        prompt: 'Clouds drift over the mountains',
        photos: 0,
        place: { place: 'mountains', time: 'day', seed: 9 },
      },
      night: {
        name: 'Night drive|Nachtfahrt|Balade nocturne|Paseo nocturno|Giro notturno|Passeio noturno',
        prompt: 'A drive through the city at night',
        photos: 0,
        place: { place: 'city', time: 'night', seed: 12 },
      },
      stars: {
        name: 'Among the stars|Zwischen den Sternen|Parmi les étoiles|Entre las estrellas|Tra le stelle|Entre as estrelas',
        prompt: 'A flight past planets and stars',
        photos: 0,
        place: { place: 'space', seed: 5 },
      },
    },
  },
}
