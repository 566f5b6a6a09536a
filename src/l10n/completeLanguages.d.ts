declare module 'virtual:complete-languages' {
  /** The codes of the languages that have all of the app's own texts. */
  const codes: readonly string[]
  export default codes
}
