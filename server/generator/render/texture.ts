import sharp from 'sharp'

const known = new Map<string, Promise<Buffer>>()

/** A drawing as bytes with transparency. Films ask for the same one frame after frame. */
export function texture(svg: string): Promise<Buffer> {
  const found = known.get(svg)
  if (found) return found
  const drawn = sharp(Buffer.from(svg)).ensureAlpha().raw().toBuffer()
  known.set(svg, drawn)
  if (known.size > 40) known.delete(known.keys().next().value!)
  return drawn
}
