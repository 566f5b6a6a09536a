import type { VoiceEffectName } from '@/engine/audio/voiceEffects'

export type AudioJob =
  | { op: 'extract'; inPath: string; outPath: string; bitrate: number } // → .m4a
  | { op: 'denoise'; inPath: string; outPath: string; hasVideo: boolean; bitrate: number } // → .mp4; the picture is copied, not encoded again
  | { op: 'effect'; inPath: string; outPath: string; effect: VoiceEffectName } // → 16-bit .wav, as long as the source
