/** The project that a file lies in; null for a file outside of all projects. */
export function projectOf(path: string | null | undefined): string | null {
  const folder = path && /^.*projects\/[^/]+(?=\/)/.exec(path)?.[0]
  return folder ? `${folder}/` : null
}
