import type { TimeOfDay } from '@server/generator/scenes/daylight'
import { type Place, times } from '@server/generator/words/vocabulary'
import type { Wish } from '@server/generator/words/wish'

/** A photo of a place, which can lie behind people. */
export interface PlacePhoto {
  file: string
  /** The hour that it shows, and others that it is good for. */
  hours: readonly [TimeOfDay, ...TimeOfDay[]]
  /** Where the viewer's eyes look straight ahead, and what one comes to see: shares of the height and the width. */
  horizon: number
  sight: number
  /** What nobody knows from the other side can be mirrored. */
  isFamous?: boolean
  /** Below the viewer there is no ground to stand on. */
  isFromAbove?: boolean
}

interface Listed extends PlacePhoto {
  /** Whoever says one of these words means this place. */
  words?: string
  /** The kinds of place that it stands for when none is named. */
  kinds?: readonly Place[]
}

/** Indoors lamps are on. */
const anyHour = ['day', 'dawn', 'sunset', 'dusk', 'night'] as const

const photos: readonly Listed[] = [
  { file: 'paris', words: 'paris eiffel', hours: ['day', 'dawn'], horizon: 0.65, sight: 0.5, isFamous: true },
  {
    file: 'paris-evening',
    words: 'paris eiffel',
    hours: ['dusk', 'night', 'sunset'],
    horizon: 0.65,
    sight: 0.5,
    isFamous: true,
  },
  { file: 'rome', words: 'rome colosseum', hours: ['day'], horizon: 0.62, sight: 0.45, isFamous: true },
  { file: 'berlin', words: 'berlin', hours: ['dusk', 'night', 'sunset'], horizon: 0.66, sight: 0.5, isFamous: true },
  {
    file: 'new-york-skyline',
    words: 'york manhattan',
    kinds: ['city', 'skyline'],
    hours: ['day', 'sunset', 'dawn'],
    horizon: 0.45,
    sight: 0.5,
    isFamous: true,
    isFromAbove: true,
  },
  {
    file: 'night-city',
    words: 'tokyo cyberpunk dubai york manhattan',
    kinds: ['city', 'skyline'],
    hours: ['night', 'dusk'],
    horizon: 0.4,
    sight: 0.5,
    isFromAbove: true,
  },
  {
    file: 'canal-city',
    words: 'street town alley london',
    kinds: ['city'],
    hours: ['sunset', 'day', 'dusk'],
    horizon: 0.8,
    sight: 0.5,
    isFromAbove: true,
  },
  { file: 'pyramid', words: 'pyramid egypt', kinds: ['desert'], hours: ['day'], horizon: 0.7, sight: 0.47 },
  {
    file: 'great-wall',
    words: 'great-wall',
    hours: ['day'],
    horizon: 0.5,
    sight: 0.45,
    isFamous: true,
    isFromAbove: true,
  },
  {
    file: 'machu-picchu',
    words: 'machu-picchu',
    hours: ['day'],
    horizon: 0.55,
    sight: 0.42,
    isFamous: true,
    isFromAbove: true,
  },
  { file: 'castle', words: 'castle', hours: ['day'], horizon: 0.62, sight: 0.45, isFamous: true, isFromAbove: true },
  { file: 'canyon', kinds: ['canyon'], hours: ['day'], horizon: 0.4, sight: 0.4, isFromAbove: true },
  { file: 'beach', kinds: ['beach', 'coast', 'sea'], hours: ['day', 'dawn'], horizon: 0.5, sight: 0.75 },
  {
    file: 'red-sunset-sea',
    kinds: ['beach', 'coast', 'sea'],
    hours: ['sunset', 'dusk'],
    horizon: 0.43,
    sight: 0.4,
    isFromAbove: true,
  },
  { file: 'misty-lake', words: 'lake fjord mist misty fog foggy', hours: ['day', 'dawn'], horizon: 0.8, sight: 0.6 },
  { file: 'mountain-path', kinds: ['mountains'], hours: ['day'], horizon: 0.5, sight: 0.65 },
  {
    file: 'snow-mountains',
    kinds: ['mountains', 'snow'],
    hours: ['day'],
    horizon: 0.45,
    sight: 0.6,
    isFromAbove: true,
  },
  { file: 'snow-forest', kinds: ['snow'], hours: ['day', 'dusk'], horizon: 0.55, sight: 0.8 },
  { file: 'green-highlands', kinds: ['hills'], hours: ['day'], horizon: 0.42, sight: 0.55, isFromAbove: true },
  { file: 'golden-hills', kinds: ['hills'], hours: ['day'], horizon: 0.58, sight: 0.4 },
  {
    file: 'autumn-meadow-mountains',
    words: 'autumn',
    kinds: ['meadow', 'hills'],
    hours: ['day'],
    horizon: 0.62,
    sight: 0.55,
  },
  { file: 'dandelions', kinds: ['meadow'], hours: ['sunset', 'dawn'], horizon: 0.25, sight: 0.6 },
  { file: 'sunset-hills', kinds: ['mountains', 'hills'], hours: ['sunset', 'dawn'], horizon: 0.5, sight: 0.5 },
  { file: 'forest-stream', kinds: ['forest'], hours: ['day'], horizon: 0.42, sight: 0.48 },
  { file: 'cafe', words: 'cafe restaurant', hours: anyHour, horizon: 0.45, sight: 0.5 },
  { file: 'bedroom', words: 'bedroom hotel', hours: anyHour, horizon: 0.6, sight: 0.45 },
  { file: 'living-room', kinds: ['room'], hours: anyHour, horizon: 0.55, sight: 0.6 },
]

/** The photo that comes nearest to the words; each `variant` takes another one, if there is any. */
export function photoFor(wish: Wish, place: Place, variant: number): PlacePhoto | undefined {
  const named = photos.filter(({ words }) => words && wish.has(...words.split(' ')))
  const fitting = named.length ? named : photos.filter(({ kinds }) => kinds?.includes(place))
  // Who names a place wants to know it again.
  const hour = wish.find(times) ?? (named.length ? 'day' : undefined)
  // A photo by day can be given any other light.
  const [inTime, byDay] = [hour, 'day' as const].map((one) =>
    fitting.filter(({ hours }) => !one || hours.includes(one)),
  )
  const all = [inTime, byDay, fitting].find((some) => some?.length) ?? []
  return all[variant % all.length]
}
