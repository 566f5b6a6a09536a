/*
 * Tells where a photo was taken by comparing what surrounds a person with three lists of things.
 * The person is left out on a coarse grid, the three likenesses are asked for together on one
 * reduced picture, and fixed thresholds then decide in order: rooms, water, open air. The answer
 * is kept for each picture as a promise, so calls that come while it is still being worked out
 * share it.
 */
import { sessions } from '@server/generator/models/sessions'
import { type Picture, toPixels, type Values, within } from '@server/generator/pixels/picture'
import { reducedValues } from '@server/generator/pixels/values'
import { kindsOf } from '@server/generator/words/meaning/things'
import { likenessAlone } from '@/engine/vision/trained/naming'

/** What stands outdoors, and what in rooms. */
const outside = `barn, birdhouse, boathouse, breakwater, castle, church, chain link fence, cliff dwelling, construction crane, dam,
  dock, dome, flagpole, fountain, horse drawn vehicle, lawn mower, mailbox, maze, megalith, monastery, mosque, tent,
  obelisk, bullock cart, palace, park bench, parking meter, picket fence, pier, pole, solar thermal collector,
  through arch bridge, stone wall, stupa, sundial, suspension bridge, swing, thatched roof, tile roof, totem pole,
  triumphal arch, viaduct, water tower, split rail fence, yurt, traffic or street sign, traffic light, hay, mountain, cliff,
  coral reef, geyser, lakeshore, promontory, sandbar, beach, valley, volcano, station wagon, taxicab, car wheel, convertible,
  fire truck, garbage truck, limousine, minibus, minivan, moped, vespa, mountain bike, moving van, pickup truck, police van,
  school bus, sports car, tow truck, tractor, semi trailer truck, tram, trolleybus`
const inside = `barber chair, barbershop, bassinet, bathtub, bookcase, bookstore, butcher shop, chiffonier, china cabinet, candy store,
  cradle, infant bed, desk, desktop computer, dining table, dishwasher, entertainment center, espresso machine, filing cabinet,
  fire screen, four poster bed, grand piano, grocery store, home theater, lampshade, library, medicine cabinet, microwave oven,
  monitor, notebook computer, photocopier, pillow, plate rack, pool table, prayer rug, printer, prison, quilt, radiator,
  refrigerator, restaurant, rocking chair, crt monitor, shoe store, shoji screen, shower curtain, sliding door, stage, stove,
  couch, table lamp, tape player, television, front curtain, tobacco shop, toilet seat, toy store, hot tub, upright piano,
  wall clock, wardrobe, sink, washing machine, window screen, window shade`
/**
 * Some of these, such as dock, pier and beach, are in `outside` as well, so a shore can raise both
 * scores; water wins because it is tested first.
 */
const afloat = `aircraft carrier, boathouse, breakwater, canoe, catamaran, container ship, dam, dock, fireboat, gondola, lifeboat,
  ocean liner, paddle, pier, pirate ship, schooner, motorboat, submarine, trimaran, sailboat, coral reef, geyser, lakeshore,
  promontory, sandbar, beach`
/**
 * A line break after a comma separates names like a space does, but one inside a name would become
 * part of it. The set drops kinds that several names share.
 */
const kindsIn = (names: string) => new Set(names.split(/,\s+/).flatMap((name) => [...kindsOf(name)]))

/** At sea and by a lake somebody is outside, too. */
type Whereabouts = 'inside' | 'outside' | 'by water' | 'unknown'
const known = new WeakMap<Picture, Promise<Whereabouts>>()

/** Where a photo was taken, by what is seen around its people. */
export function whereaboutsOf(picture: Picture, person: Values): Promise<Whereabouts> {
  const found = known.get(picture) ?? lookAround(picture, person)
  // Only the picture is the key: a later call with another `person` gets the answer of the first.
  known.set(picture, found)
  return found
}

const [wide, looked] = [160, 640]

async function lookAround(picture: Picture, person: Values): Promise<Whereabouts> {
  const small = toPixels(await within(picture, looked))
  // Keeps the picture's proportions: 960 × 640 gives a grid of 160 × 107.
  const high = Math.round((wide * picture.height) / picture.width)
  const people = reducedValues(person, picture.width, picture.height, wide, high)
  // Places that the person covers by 0.3 or more don't count, which leaves out their soft edge
  // too.
  const around = Uint8Array.from(people, (value) => (value < 0.3 ? 1 : 0))
  const [open, roofed, wet] = (await Promise.all(
    [outside, inside, afloat].map((names) => likenessAlone(small, around, wide, kindsIn(names), sessions)),
  )) as [number, number, number]
  // Plants grow in rooms as well, and through a window some of the world outside is seen.
  if (roofed > 0.11 && roofed > open * 0.25) return 'inside'
  if (wet > 0.12) return 'by water'
  // With 0.09 for open and 0.02 for roofed it is outside; with 0.04 for roofed, open would have to
  // exceed 0.12, so the answer is unknown.
  return open > 0.055 && open > roofed * 3 ? 'outside' : 'unknown'
}
