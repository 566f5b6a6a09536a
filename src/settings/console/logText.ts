/** One entry of the log file. */
export interface LogEntry {
  /** As it stands in the file: level, time, source and message. */
  readonly line: string
  readonly errorLines: string[]
  readonly stackLines: string[]
}

const levels = { debug: '<D>', info: '<I>', warning: '<W>', error: '<E>' } as const
export type LogLevel = keyof typeof levels
export const logLevels = Object.keys(levels) as LogLevel[]

const after = (line: string, tag: string) => line.slice(line.indexOf(tag) + tag.length).trim()

/** Reads the entries of a log file in its order. What tells more about an entry stands on the lines below it. */
export function parseLogText(text: string): LogEntry[] {
  const entries: LogEntry[] = []
  for (const line of text.split('\n')) {
    if (!line.trim() || line.includes('<STACK_START>') || line.includes('<STACK_END>')) continue
    if (line.includes('<ST>')) entries.at(-1)?.stackLines.push(after(line, '<ST>'))
    else if (/^\s+<E>/.test(line)) entries.at(-1)?.errorLines.push(after(line, '<E>'))
    else entries.push({ line, errorLines: [], stackLines: [] })
  }
  return entries
}

/** The level of an entry's line; further lines of a message and the headers of the days have none. */
export const levelOf = (line: string): LogLevel | null =>
  (['error', 'warning', 'info', 'debug'] as const).find((level) => line.includes(levels[level])) ?? null

export function entryPassesFilters({ line }: LogEntry, hidden: ReadonlySet<LogLevel>, query: string): boolean {
  const level = levelOf(line)
  return !(level && hidden.has(level)) && line.toLowerCase().includes(query.toLowerCase())
}
