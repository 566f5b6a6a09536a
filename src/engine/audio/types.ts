export type AudioJob =
  | { op: 'extract'; inPath: string; outPath: string; bitrate: number } // → .m4a
  | { op: 'denoise'; inPath: string; outPath: string; hasVideo: boolean; bitrate: number } // → .mp4; the picture is copied, not encoded again
  | { op: 'filter'; inPath: string; outPath: string; filterChain: string } // → 16-bit .wav
  | { op: 'waveform'; inPath: string; startSec?: number; durationSec?: number } // → samples, empty for the other jobs
