/** Beside the question about cookies. */
export const cookieSvg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 112 112">
  <path fill="#c98a4b" d="M56 8a48 48 0 1 0 48 48 15 15 0 0 1-17-13 17 17 0 0 1-20-19A15 15 0 0 1 56 8z"/>
  <path fill="#e3ac6d" d="M54 14a42 42 0 1 0 43 46 21 21 0 0 1-15-12 22 22 0 0 1-21-21 20 20 0 0 1-7-13z"/>
  <g fill="#6b3b1f">
    <circle cx="36" cy="42" r="6"/>
    <circle cx="58" cy="50" r="5"/>
    <circle cx="34" cy="68" r="5"/>
    <circle cx="56" cy="78" r="7"/>
    <circle cx="78" cy="68" r="5"/>
    <circle cx="46" cy="26" r="3.5"/>
  </g>
</svg>
`
