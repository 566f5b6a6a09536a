import type { Mood } from '@server/generator/illustrated/sceneWords'

export type Cut = 'long' | 'bob' | 'curls' | 'bun' | 'tails' | 'short' | 'swept' | 'cropped' | 'bald'

/** Somebody's head; plain data, so that a drawing can carry it. */
export interface Face {
  skin: string
  hair: string
  eyes: string
  cut: Cut
  soft: boolean
  beard?: 'stubble' | 'full'
  freckles?: boolean
  glasses?: 'clear' | 'dark'
  old?: boolean
  child?: boolean
  /** Over or around the hair, in this colour. */
  wears?: 'veil' | 'scarf' | 'turban' | 'helmet'
  cloth?: string
  /** With teeth. */
  smile?: boolean
  sleeps?: boolean
  mood?: Mood
  /** To the left or to the right. */
  gaze?: number
  /** At what is in the hands. */
  looksDown?: boolean
  seed: number
}
