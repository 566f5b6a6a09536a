/*
 * Maps a second set of names to glyphs, so that layouts can use their own vocabulary. Some names
 * take over a record from kitIcons, such as `house` for `home`, and the rest are drawn here with
 * the same helpers and fields. The lookups run while the module loads, so the kit's table has to
 * be complete by then.
 */
import { arc, arrow, circle, type Glyph, hills, rays, rect, sparkle, star } from './glyph'
import { kitIcons } from './kit'

/**
 * The `!` merely quiets the type checker: a misspelt name puts undefined in the table, and the
 * error appears later, when glyphSvg destructures it. The record is shared with the kit and not
 * copied.
 */
const kit = (name: string): Glyph => kitIcons[name]!
/**
 * Four separate brackets, clockwise from the top left, with a gap from 8 to 16 on each side.
 */
const corners =
  'M3.5 8V6.5a3 3 0 0 1 3-3H8M16 3.5h1.5a3 3 0 0 1 3 3V8M20.5 16v1.5a3 3 0 0 1-3 3H16M8 20.5H6.5a3 3 0 0 1-3-3V16'
/**
 * Kept apart because the head is closed and can be filled as a body, while the shoulders are an
 * open stroke for `line`. The active `user` therefore fills just the head, unlike the kit's
 * `profile`, whose shoulders are closed.
 */
const person = { head: circle(12, 8, 3.8), shoulders: 'M4.8 20c.6-4 3.5-6.3 7.2-6.3s6.6 2.3 7.2 6.3' }
/**
 * A picture frame that stops at 12, 4 and at 20.5, 13, which leaves the upper right corner free
 * for a small magnifier or a tick. More path data is appended directly to it, so whatever follows
 * must begin with its own M.
 */
const openPicture = 'M12 4H7a3.5 3.5 0 0 0-3.5 3.5V17A3.5 3.5 0 0 0 7 20.5h10a3.5 3.5 0 0 0 3.5-3.5v-4'

/** The icons that remote layouts name, package remote_ui. */
export const layoutIcons: Record<string, Glyph> = {
  help: { body: circle(12, 12, 8.8), detail: 'M9.4 9.5a2.7 2.7 0 1 1 4 2.4c-.9.5-1.4 1.1-1.4 2.1M12 16.8v.1' },
  sparkles: { body: sparkle(10.2, 12.8, 7), solid: `${sparkle(18.6, 5.4, 2.8)}${sparkle(18.8, 18.8, 2.2)}` },
  'shield-check': {
    body: 'M12 3.2l7 2.6v5.4c0 4.7-2.9 8-7 9.6-4.1-1.6-7-4.9-7-9.6V5.8z',
    detail: 'M8.8 11.8l2.3 2.3 4.2-4.4',
  },
  smartphone: { body: rect(6.5, 2.8, 11, 18.4, 2.8), detail: 'M10.8 18.2h2.4' },
  lock: kit('lock'),
  unlock: { body: rect(4.8, 10.5, 14.4, 10, 3), line: 'M8 10.3V7.5a4 4 0 0 1 7.7-1.5', detail: 'M12 14.4v2.2' },
  hand: {
    line: 'M7.5 12.8V6.3a1.5 1.5 0 0 1 3 0v4.5V4.6a1.5 1.5 0 0 1 3 0v6.2V5.9a1.5 1.5 0 0 1 3 0v6-3a1.5 1.5 0 0 1 3 0v5.3c0 4-2.6 6.8-6.4 6.8-3 0-4.5-1.3-6-3.7l-2.7-4.3a1.5 1.5 0 0 1 2.5-1.7z',
  },
  crown: kit('crown'),
  'scan-search': { line: corners, body: circle(11.5, 11.5, 3.7), detail: 'M14.3 14.3l2.4 2.4' },
  images: {
    line: 'M6.5 20.5H17a3.5 3.5 0 0 0 3.5-3.5V8',
    body: rect(3.5, 3.5, 13.5, 13.5, 3),
    detail: hills(4, 9, 12.5, 7),
  },
  'image-search': {
    line: `${openPicture}M20.2 8.2l-1.7-1.7${hills(4, 11.5, 15.5, 7.5)}`,
    body: circle(16.6, 4.9, 2.3),
  },
  'image-check': { line: `${openPicture}M14.8 5.8l2 2 3.7-4${hills(4, 11.5, 15.5, 7.5)}` },
  check: kit('tick'),
  bell: kit('bell'),
  'download-cloud': {
    line: `M7.5 17.5a4.3 4.3 0 0 1-.6-8.5 5.8 5.8 0 0 1 11.1 1.1 3.8 3.8 0 0 1-.8 7.4${arrow(12, 11.5, 12, 20, 2.8)}`,
  },
  hd: { body: rect(2.8, 5, 18.4, 14, 3.2), detail: 'M7 9.2v5.6M11 9.2v5.6M7 12h4M14 9.2v5.6h1.2a2.8 2.8 0 0 0 0-5.6z' },
  'wand-2': {
    line: 'M4 20L14.8 9.2M12.8 7.2l4 4',
    solid: `${sparkle(18.2, 5.8, 3.2)}${sparkle(7, 6.4, 2.2)}${sparkle(19, 17.4, 2.2)}`,
  },
  video: kit('videoIcon'),
  'audio-lines': { line: 'M4 10.2v3.6M8 6.5v11M12 3.8v16.4M16 7.8v8.4M20 10.2v3.6' },
  crop: { line: 'M7 3.5V14a3 3 0 0 0 3 3h10.5M3.5 7H14a3 3 0 0 1 3 3v10.5' },
  layers: { body: 'M12 3.5l8.8 4.7L12 12.9 3.2 8.2z', line: 'M3.8 12.2L12 16.6l8.2-4.4M3.8 16.2L12 20.6l8.2-4.4' },
  x: kit('cancel'),
  house: kit('home'),
  users: {
    body: circle(9, 8.2, 3.5),
    line: `M2.8 19.5c.5-3.6 3-5.7 6.2-5.7s5.7 2.1 6.2 5.7${arc(16, 8.2, 3.3, -80, 80)}M17.8 14.2c1.900.7 3 2.6 3.4 5.3`,
  },
  'shopping-bag': {
    body: 'M5.5 8h13l1 10a2.5 2.5 0 0 1-2.5 2.7H7A2.5 2.5 0 0 1 4.5 18z',
    line: 'M8.6 8V6.8a3.4 3.4 0 0 1 6.8 0V8',
  },
  clock: kit('clock'),
  'info-outline': kit('info'),
  share: kit('share'),
  'monitor-play': { body: rect(2.8, 4, 18.4, 13, 3), detail: 'M10.3 7.8v5.4l4.5-2.7z', line: 'M8.5 20.5h7' },
  'user-plus': {
    body: circle(10, 8, 3.7),
    line: 'M3.3 20c.6-4 3.2-6.2 6.7-6.2 1.3 0 2.500.3 3.500.9M18 13.5v6M15 16.5h6',
  },
  'party-popper': {
    body: 'M3.8 20.2L8.6 8.4l7 7z',
    line: `${rays(15.8, 8.2, 3.2, 5.2, 6, -90)}M13 5.2c.7-.9.7-1.700.2-2.4`,
    solid: `${circle(15.8, 8.2, 0.9)}${circle(20, 14.2, 0.7)}`,
  },
  copy: kit('copy'),
  user: { body: person.head, line: person.shoulders },
  zap: kit('lightning'),
  star: { body: star(12, 12.4, 9.2) },
  'star-filled': { solid: star(12, 12.4, 10) },
}
