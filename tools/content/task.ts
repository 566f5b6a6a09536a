/** One file or family of files, made anew by `make`. */
export interface Task {
  /** Where it goes, below public/. */
  path: string
  make(path: string): Promise<void>
}
