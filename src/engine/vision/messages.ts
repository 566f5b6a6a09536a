/** What the page asks of the vision worker; each request gets one reply with its id. */
export type Request = { id: number } & (
  | { kind: 'command' | 'query'; text: string }
  | { kind: 'push'; name: string; bytes: Uint8Array }
  | { kind: 'pullBytes' | 'pullImage' | 'delete'; name: string }
  | { kind: 'list' }
  | { kind: 'start'; logPath: string }
)

export interface Reply {
  id: number
  result: unknown
  written?: string[] // files that the page does not know of yet
}
