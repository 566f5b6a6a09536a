import { hex, mixed, scaled } from '@server/generator/pixels/colour'
import type { Colour } from '@server/generator/pixels/picture'

export type TimeOfDay = 'dawn' | 'day' | 'sunset' | 'dusk' | 'night'
export type Weather = 'clear' | 'cloudy' | 'fog' | 'rain' | 'snow' | 'storm'

/** The light that a whole scene shares: sky, sun, haze and what fills the shadows. */
export interface Daylight {
  time: TimeOfDay
  weather: Weather
  zenith: Colour
  middle: Colour
  horizon: Colour
  sun: Colour
  ambient: Colour
  haze: Colour
  /** Where the sun or moon stands: to the side (−1 to 1, 0 in front) and above the horizon, in radians. */
  sunSide: number
  sunHeight: number
  clouds: number // share of the sky
  hazeReach: number // in scene lengths; small is thick
  stars: number
  /** Snow lies, whether or not some is falling. */
  snowy?: boolean
  /** Northern lights. */
  aurora?: boolean
  /** Without air the sky is black by day, and the earth hangs in it. */
  airless?: boolean
}

const skies: Record<TimeOfDay, { colours: string[]; sunHeight: number; stars: number }> = {
  dawn: { colours: ['#4a74b8', '#eaa0b4', '#ffd09a', '#ffc283', '#9a9fd2', '#f3bfa6'], sunHeight: 0.07, stars: 0 },
  day: { colours: ['#1f62b8', '#64a8e6', '#cfe7f6', '#fff2dc', '#9dbce4', '#bcd6ea'], sunHeight: 0.62, stars: 0 },
  sunset: { colours: ['#2b3f7a', '#d8675c', '#ffb65c', '#ff9c4c', '#8d74a6', '#f09c68'], sunHeight: 0.06, stars: 0 },
  dusk: { colours: ['#0e1a40', '#3c4a8c', '#e08a78', '#8f7fb0', '#3d4880', '#5c5a90'], sunHeight: -0.03, stars: 0.35 },
  night: { colours: ['#040816', '#0b1836', '#1c3560', '#b9cdf2', '#1e2d58', '#152848'], sunHeight: 0.32, stars: 1 },
}

/** White light, black sky, and nothing that softens what is far away. */
export const moonlit = (sunSide: number): Daylight => ({
  time: 'day',
  weather: 'clear',
  zenith: [0.004, 0.005, 0.009],
  middle: [0.006, 0.007, 0.012],
  horizon: [0.008, 0.009, 0.015],
  sun: [1, 0.98, 0.94],
  ambient: [0.3, 0.33, 0.4],
  haze: [0.12, 0.13, 0.16],
  sunSide: sunSide < 0 ? -1.5 : 1.5,
  sunHeight: 0.5,
  clouds: 0,
  hazeReach: 4,
  stars: 0.9,
  airless: true,
})

export function daylightOf(time: TimeOfDay, weather: Weather, sunSide: number, tint?: Colour): Daylight {
  const { colours, sunHeight, stars } = skies[time]
  let [zenith, middle, horizon, sun, ambient, haze] = colours.map(hex) as [
    Colour,
    Colour,
    Colour,
    Colour,
    Colour,
    Colour,
  ]
  let [clouds, hazeReach] = [0.34, time === 'dawn' ? 1.35 : 1]
  if (weather !== 'clear') {
    const dark = time === 'night' ? 0.25 : time === 'dusk' ? 0.45 : weather === 'storm' ? 0.42 : 0.8
    const grey = scaled(hex(weather === 'storm' ? '#6b7688' : '#c3ccd6'), dark)
    const share = { cloudy: 0.45, fog: 0.7, rain: 0.72, snow: 0.6, storm: 0.8 }[weather]
    ;[zenith, middle, horizon, haze] = [zenith, middle, horizon, haze].map((colour) => mixed(colour, grey, share)) as [
      Colour,
      Colour,
      Colour,
      Colour,
    ]
    sun = mixed(sun, grey, share * 0.8)
    ambient = mixed(ambient, grey, share * 0.6)
    clouds = { cloudy: 0.7, fog: 0.5, rain: 0.85, snow: 0.8, storm: 0.95 }[weather]
    hazeReach = { cloudy: 0.9, fog: 0.22, rain: 0.5, snow: 0.45, storm: 0.6 }[weather]
  }
  if (tint) {
    ;[zenith, middle, horizon, haze, sun] = [zenith, middle, horizon, haze, sun].map((colour, index) =>
      mixed(colour, scaled(tint, [0.5, 0.9, 1.15, 1, 1.2][index]!), 0.5),
    ) as [Colour, Colour, Colour, Colour, Colour]
  }
  return {
    time,
    weather,
    zenith,
    middle,
    horizon,
    sun,
    ambient,
    haze,
    sunSide,
    sunHeight,
    clouds,
    hazeReach,
    stars: weather === 'clear' ? stars : stars * 0.3,
  }
}
