/*
 * Contract for playing media: Players opens a path and hands out a Player, whose changing state is
 * read or listened to through one Value.
 */
import type { Picture } from '@/platform/camera'
import type { Value } from '@/platform/notifier'

export interface Player extends Picture {
  state: Value<{ playing: boolean; ended: boolean; position: number; duration: number; width: number; height: number }>
  play(): Promise<void>
  pause(): void
  seek(seconds: number): Promise<void>
  setVolume(volume: number): void
  setLooping(on: boolean): void
  close(): void
}
export interface Players {
  open(path: string): Promise<Player>
} // resolves when size and duration are known
