/** Major, minor, patch and build number of a text such as "2.14.1+310"; nothing when it is no version. */
export function parseVersionParts(version: string): readonly number[] | null {
  const plus = version.indexOf('+')
  const numbers = (plus < 0 ? version : version.slice(0, plus)).split('-')[0]!.split('.').slice(0, 3)
  if (!numbers.every((part) => /^\d+$/.test(part))) return null
  const build = plus < 0 ? '' : version.slice(plus + 1).split('-')[0]!
  const [major = 0, minor = 0, patch = 0] = numbers.map(Number)
  return [major, minor, patch, /^\d+$/.test(build) ? Number(build) : 0]
}

/** Whether `version` is below `minimum`. Without two readable versions there is nothing to compare: false. */
export function isOlderVersion(version: string | null, minimum: string | null): boolean {
  const own = version === null ? null : parseVersionParts(version)
  const other = minimum === null ? null : parseVersionParts(minimum)
  if (!own || !other) return false
  const first = own.findIndex((part, index) => part !== other[index])
  return first >= 0 && own[first]! < other[first]!
}
