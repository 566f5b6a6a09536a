import { useRef } from 'react'
import { useClock } from '@/gui_widgets/animated/clock'
import { easeOut } from '@/gui_widgets/animated/curves'
import { fontWeight } from '@/gui_widgets/animated/fontWeight'
import styles from '@/gui_widgets/animated/PulseGradientButton.module.css'
import { rem } from '@/gui_widgets/theme/textStyles'

interface PulseGradientButtonProps {
  label: string
  onTap?: () => void
  /** A CSS gradient. */
  gradient?: string
  radius?: number
  pulse?: boolean
  labelColor?: string
  labelSize?: number
  labelWeight?: number
  glowColor?: string
  pulseMs?: number
}

/** Glow and ring of the button at `x` of a pulse. */
export const pulseLook = (x: number) => ({
  glow: x < 0.5 ? 2 * x : 2 - 2 * x,
  ringScale: 1 + 0.22 * easeOut(x),
  ringOpacity: (1 - x) * 0.55,
})

/** The one button that leads on. With `pulse`, its glow breathes and a ring keeps leaving its outline. */
export function PulseGradientButton({
  label,
  onTap,
  gradient = 'linear-gradient(to right, #b06eff, #ff6fd8)',
  radius = 100,
  pulse = false,
  labelColor = '#0a0a0f',
  labelSize = 16,
  labelWeight = 800,
  glowColor = '#b06eff',
  pulseMs = 2400,
}: PulseGradientButtonProps) {
  const host = useRef<HTMLButtonElement>(null)
  const [glow, ring] = [useRef<HTMLSpanElement>(null), useRef<HTMLSpanElement>(null)]
  useClock(host, { durationMs: pulseMs, repeat: true, run: pulse }, (x) => {
    const look = pulseLook(pulse ? x : 0)
    glow.current!.style.opacity = `${look.glow}`
    if (!ring.current) return
    // As far to the sides as upwards: a button is often as wide as the screen.
    const { offsetWidth: width, offsetHeight: height } = ring.current
    ring.current.style.transform = `scale(${1 + (look.ringScale - 1) * (height / width || 1)}, ${look.ringScale})`
    ring.current.style.opacity = `${look.ringOpacity}`
  })
  const shade = (percent: number) => `color-mix(in srgb, ${glowColor} ${percent}%, transparent)`
  return (
    <button
      ref={host}
      type="button"
      disabled={!onTap}
      className={styles.button}
      style={{ borderRadius: radius, color: labelColor, fontSize: rem(labelSize), fontWeight: fontWeight(labelWeight) }}
      onClick={onTap}
    >
      {/* Two still shadows, the stronger one fading in and out: a shadow that changes would be painted on every frame. */}
      <span className={styles.layer} style={{ boxShadow: `0 14px 40px -8px ${shade(55)}` }} />
      <span ref={glow} className={styles.layer} style={{ boxShadow: `0 14px 46px -8px ${shade(80)}` }} />
      <span className={styles.layer} style={{ background: gradient }} />
      {pulse && <span ref={ring} className={styles.layer} style={{ border: `2px solid ${glowColor}` }} />}
      <span className={styles.label}>{label || '\u00a0'}</span>
    </button>
  )
}
