export interface VisionEngine {
  construct(logPath: string): Promise<void> // starts the worker anew; what was pending answers '-1'
  set(command: string): Promise<string> // setIsolateH and setSpawn are this call too: there is one queue
  getStr(query: string): Promise<string[]> // the reply's words; a first word ERROR_… is a failure
  getIsRunning(): boolean
  waitAll(): Promise<void>
  pushBytes(name: string, bytes: Uint8Array): Promise<void> // moved, not copied
  pullBytes(name: string): Promise<Uint8Array | null>
  pullImage(name: string): Promise<ImageBitmap | null> // imageOut, markupOut
  deleteBytes(name: string): Promise<void>
  listBytes(): Promise<string[]>
}
