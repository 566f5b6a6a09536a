import type { FacePaint } from '@server/generator/characters/skin'

/** A laughing skull for one night. */
export const skullPaint: FacePaint = (place) => {
  const eye = (index: number) =>
    `<ellipse cx="${place(index)[0]}" cy="${place(index)[1] + 8}" rx="92" ry="74" fill="#121018"/>`
  const [x, y] = place(2)
  const mouth = place(13)[1]
  const stitches = Array.from({ length: 13 }, (_, index) => `<path d="M${340 + index * 27} ${mouth - 24}v50" />`).join(
    '',
  )
  return `<rect width="1000" height="1000" fill="#f1ece0" opacity=".93"/>${eye(159)}${eye(386)}<path d="M${x} ${y - 96}l34 88h-68z" fill="#121018"/><g fill="none" stroke="#121018" stroke-width="8" stroke-linecap="round">${stitches}<path d="M300 ${mouth + 4}Q500 ${mouth + 26} 700 ${mouth + 4}"/></g>`
}
