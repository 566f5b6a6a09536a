/*
 * Describes ads apart from their source: loading gives an ad that is shown later and reports
 * through one notifier of tagged events.
 */
import type { Notifier } from '@/platform/notifier'

export type AdEvent =
  | { kind: 'dismissed' }
  | { kind: 'failed'; message: string }
  | { kind: 'reward'; amount: number; type: string }
  | { kind: 'paid'; micros: number; currency: string; precision: string; source: string }
export interface Ad {
  events: Notifier<AdEvent>
  show(): void
  close(): void
}
export interface Ads {
  load(format: 'interstitial' | 'rewarded', unitId: string): Promise<Ad>
}
