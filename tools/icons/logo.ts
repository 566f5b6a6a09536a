const gradient = (id: string, x1 = 0, y1 = 0, x2 = 1, y2 = 1) =>
  `<linearGradient id="${id}" x1="${x1}" y1="${y1}" x2="${x2}" y2="${y2}"><stop stop-color="#19d3be"/><stop offset="1" stop-color="#3f8cff"/></linearGradient>`

/** The mark on a 36-pixel grid: a portrait and a spark. */
const mark = (fill: string, light: string) =>
  `<rect width="36" height="36" rx="10.5" fill="${fill}"/><circle cx="18" cy="13.2" r="5.6" fill="${light}"/><path d="M7.6 29.3C8.6 24 12.8 20.9 18 20.9s9.4 3.1 10.4 8.4a1.4 1.4 0 0 1-1.4 1.7H9a1.4 1.4 0 0 1-1.4-1.7z" fill="${light}"/><path d="M28.4 5.2q.45 3 3.4 3.4-2.95.4-3.4 3.4-.45-3-3.4-3.4 2.95-.4 3.4-3.4z" fill="${light}"/>`

/** "Tavimo" in strokes, x-height 13, baseline at 28. */
const word = (x: number, ink: string) => {
  const letters = [
    'M0 8.6h15M7.5 8.6V28',
    'M30 21.4a6.4 6.4 0 1 1-12.8 0 6.4 6.4 0 0 1 12.8 0zM30 15v13',
    'M34.6 15l5.9 13 5.9-13',
    'M51.4 15v13',
    'M58 28V15M58 20a5 5 0 0 1 10 0v8M68 20a5 5 0 0 1 10 0v8',
    'M96.6 21.4a6.4 6.4 0 1 1-12.8 0 6.4 6.4 0 0 1 12.8 0z',
  ]
  return `<g transform="translate(${x})"><path d="${letters.join('')}" fill="none" stroke="${ink}" stroke-width="3.3" stroke-linecap="round" stroke-linejoin="round"/><circle cx="51.4" cy="9" r="2.3" fill="url(#g)"/></g>`
}

const svg = (width: number, height: number, body: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${body}</svg>\n`

/** Mark and name in one line; `ink` is the colour of the letters. */
export const logoSvg = (ink: string): string =>
  svg(148, 36, `<defs>${gradient('g')}</defs>${mark('url(#g)', '#fff')}${word(47, ink)}`)

/** The mark alone, as the app's icon. */
export const appIconSvg = (): string =>
  svg(512, 512, `<defs>${gradient('g')}</defs><g transform="scale(${512 / 36})">${mark('url(#g)', '#fff')}</g>`)

/** The app's icon without transparent corners, for systems that cut their own shape. */
export const maskableIconSvg = (): string =>
  svg(
    512,
    512,
    `<defs>${gradient('g')}</defs><path d="M0 0h512v512H0z" fill="url(#g)"/><g transform="translate(64 64) scale(${384 / 36})">${mark('none', '#fff')}</g>`,
  )

/** The logo of the maker, 150 by 35: an arch that is a V, and the name. */
export const makerLogoSvg = (ink: string): string => {
  const letters = [
    'M0 9l7 17L14 9',
    'M18.4 19.7h12.4A6.2 6.2 0 1 0 28.9 24.2',
    'M36.4 7v19',
    'M43 26V13.4M43 18.2a4.6 4.6 0 0 1 9.2 0V26M52.2 18.2a4.6 4.6 0 0 1 9.2 0V26',
    'M79.2 19.7a6.3 6.3 0 1 1-12.6 0 6.3 6.3 0 0 1 12.6 0z',
    'M85 26V13.4M85 18.6a4.8 4.8 0 0 1 5.6-5',
    'M106 19.7a6.3 6.3 0 1 1-12.6 0 6.3 6.3 0 0 1 12.6 0zM106 13.4V26',
  ]
  return svg(
    150,
    35.32,
    `<path d="M3 8.5l10.5 18.3L24 8.5M9.4 8.5l4.1 7.2 4.1-7.2" fill="none" stroke="${ink}" stroke-width="2.8" stroke-linecap="round" stroke-linejoin="round"/><path transform="translate(37)" d="${letters.join('')}" fill="none" stroke="${ink}" stroke-width="2.6" stroke-linecap="round" stroke-linejoin="round"/>`,
  )
}
