/** The SHA-256 digest of a text or of several files one after the other, in 64 hexadecimal digits. */
export async function digestHex(content: string | readonly Blob[]): Promise<string> {
  const bytes =
    typeof content === 'string' ? new TextEncoder().encode(content) : await new Blob([...content]).arrayBuffer()
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes))
  return Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('')
}
