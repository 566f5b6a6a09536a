/*
 * Encodes three grey frames, writes their packets as often as the wanted seconds need, and then
 * changes the length that the file states. The muxer must be closed before the file is read back,
 * or the bytes may be incomplete.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { Encoder, Frame, Log, Muxer, type Packet, Rational } from 'node-av'
import { AV_LOG_FATAL, AV_PIX_FMT_YUV420P, FF_ENCODER_LIBVPX_VP8 } from 'node-av/constants'

/** Where a Matroska file tells its length, in milliseconds. */
const lengthField = Buffer.from([0x44, 0x89, 0x88])

/** A grey film of so many seconds that says it lasts one. A frame that repeats the one before takes a few bytes. */
export async function endlessFilm(file: string, width: number, height: number, seconds: number): Promise<void> {
  Log.setLevel(AV_LOG_FATAL)
  const encoder = await Encoder.create(FF_ENCODER_LIBVPX_VP8, { gopSize: 100, options: { 'auto-alt-ref': 0 } })
  const muxer = await Muxer.open(file, { format: 'matroska', useAsyncWrite: false })
  const index = muxer.addStream(encoder)
  const frames = async function* () {
    for (let pts = 0n; pts < 3n; pts++) {
      const frame = new Frame()
      frame.alloc()
      Object.assign(frame, { width, height, format: AV_PIX_FMT_YUV420P, timeBase: new Rational(1, 1) })
      frame.allocBuffer()
      // This pixel format takes one and a half bytes a pixel, 230,400 for 480 × 320; 128 in all
      // planes is grey. An odd number of pixels would not divide evenly.
      frame.fromBuffer(Buffer.alloc((width * height * 3) / 2, 128))
      yield Object.assign(frame, { pts, duration: 1n })
    }
    // Tells the encoder that no frame follows, so it hands out what it still holds.
    yield null
  }
  const packets: Packet[] = []
  for await (const packet of encoder.packets(frames())) if (packet) packets.push(packet)
  for (let second = 0; second < seconds; second++) {
    // Past the end the last packet repeats: three packets and five seconds give 0, 1, 2, 2, 2.
    // Each is a clone, because it gets times of its own and is freed after writing.
    const packet = packets[Math.min(second, packets.length - 1)]!.clone()!
    Object.assign(packet, { pts: BigInt(second), dts: BigInt(second), duration: 1n })
    await muxer.writePacket(packet, index)
    packet.free()
  }
  await muxer.close()
  encoder.close()
  const bytes = readFileSync(file)
  // Overwrites eight bytes in place, so nothing behind them moves.
  bytes.writeDoubleBE(1000, bytes.indexOf(lengthField) + lengthField.length)
  writeFileSync(file, bytes)
}
