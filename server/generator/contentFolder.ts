let folder = 'public'

/** The folder of the bundled content: "assets" with the models, "packages" with what features bring along. */
export const contentFolder = (): string => folder

/** Said once in each process and thread, before its first work. */
export function setContentFolder(path: string): void {
  folder = path
}
