import { service } from '@/app/environment'
import type { Measured } from '@/funnel_stylmo/analysis/measured'
import type { FaceShapeProfile, SeasonProfile } from '@/funnel_stylmo/analysis/profiles'
import type { LookGender } from '@/funnel_stylmo/looks/look'
import { ValueNotifier } from '@/platform/notifier'

/** What somebody came for. */
export const tryOnIntents = ['full', 'face', 'skin', 'hair', 'color', 'clothes', 'nails', 'makeup', 'retouch'] as const
export type TryOnIntent = (typeof tryOnIntents)[number]

export type RecommendationArea = 'style' | 'color' | 'makeup' | 'clothes'

/** All that the funnel's pages share: a plain value that changes as a whole. */
export interface TryOn {
  readonly intent: TryOnIntent
  readonly gender: LookGender | null
  /** The photo of a single run, or the photos of a batch: never both. */
  readonly photo: string | null
  readonly photos: readonly string[]
  /** What was measured on the photo, and what the person made of it. It goes with the photo. */
  readonly measured: Measured | null
  readonly faceShape: FaceShapeProfile | null
  readonly season: SeasonProfile | null
  /** Recommendations that were tapped, by area. */
  readonly chosen: { readonly [area in RecommendationArea]?: string }
  /** The entry that the editor begins with. */
  readonly pendingEntry: string | null
}

const nothingMeasured = { measured: null, faceShape: null, season: null, chosen: {} } as const

export class TryOnState extends ValueNotifier<TryOn> {
  constructor() {
    super({ intent: 'full', gender: null, photo: null, photos: [], ...nothingMeasured, pendingEntry: null })
  }

  get hasBatchPhotos(): boolean {
    return this.value.photos.length > 0
  }

  startTryOnSelection(photo: string): void {
    const isNew = photo !== this.value.photo
    this.#set({ photo, photos: [], ...(isNew && nothingMeasured) })
  }

  setPickedPhotos(photos: readonly string[]): void {
    if (!photos.length && !this.hasBatchPhotos) return
    this.#set({ photos: [...new Set(photos)], ...(photos.length > 0 && { photo: null, ...nothingMeasured }) })
  }

  setIntent(intent: TryOnIntent): void {
    this.#set({ intent })
  }

  setLookGender(gender: LookGender | null): void {
    this.#set({ gender })
  }

  setPendingEntry(pendingEntry: string | null): void {
    this.#set({ pendingEntry })
  }

  /** Answers the entry once. */
  takePendingEntry(): string | null {
    const { pendingEntry } = this.value
    this.setPendingEntry(null)
    return pendingEntry
  }

  /** The photo that is measured: of several the first. */
  get measuredPhoto(): string | null {
    return this.value.photo ?? this.value.photos[0] ?? null
  }

  /** What a photo was measured as. Late news of a photo that was exchanged meanwhile is dropped. */
  setProfile(photo: string, profile: Partial<Pick<TryOn, 'measured' | 'faceShape' | 'season'>>): void {
    if (photo === this.measuredPhoto) this.#set({ ...profile, chosen: {} })
  }

  toggleRecommendation(area: RecommendationArea, id: string): void {
    const { [area]: old, ...others } = this.value.chosen
    this.#set({ chosen: old === id ? others : { ...others, [area]: id } })
  }

  /** Tells nobody when nothing has changed. */
  #set(change: Partial<TryOn>): void {
    const isNew = Object.entries(change).some(([key, value]) => !Object.is(this.value[key as keyof TryOn], value))
    if (isNew) this.value = { ...this.value, ...change }
  }
}

export const tryOnState = service(() => new TryOnState())

/** A name that means nothing stands for everything. */
export const intentNamed = (name: unknown): TryOnIntent => tryOnIntents.find((one) => one === name) ?? 'full'
