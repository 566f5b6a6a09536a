/*
 * Draws the steps of the account sheet: a dark frame, its buttons, and the views that end a
 * sign-in or a sign-up. The views do not decide what comes next: their texts follow from the
 * props, and taps go to the caller's callbacks. The tick of the done view has two rings that run
 * the same animation at different moments, each writing its style straight to its element, without
 * a new render.
 */
import { type CSSProperties, type ReactNode, useRef } from 'react'
import { flavour } from '@/app/flavour'
import { useClock } from '@/gui_widgets/animated/clock'
import { Confetti } from '@/gui_widgets/animated/effects'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { CreditsBadge } from '@/gui_widgets/popups/RewardIllustrations'
import styles from '@/gui_widgets/popups/signupViews.module.css'
import { useTexts } from '@/l10n/useTexts'

/** Why the account sheet opened. */
export type GateReason = 'signIn' | 'signUpFreeCredits' | 'signUpRewarded'

interface FrameProps {
  children: ReactNode
  onClose?: () => void
  onBack?: () => void
}

/** The full-screen ground of every step of the account sheet. Dark in both themes. */
export function SignupSheetFrame({ children, onClose, onBack }: FrameProps) {
  const texts = useTexts('common')
  // The attribute alone switches the colour variables for what stands inside, since the theme's
  // rules match any element that carries it, not just the root.
  return (
    <div data-theme="dark" className={styles.frame}>
      {onBack && (
        <button type="button" className={styles.backRow} onClick={onBack}>
          <AppIcon icon="back_arrow" size={20} directional label="" />
          {texts.back}
        </button>
      )}
      {onClose && <IconButton icon="cancel" label={texts.dismiss} className={styles.close} onClick={onClose} />}
      <div className={styles.content}>{children}</div>
    </div>
  )
}

type ButtonProps = React.ComponentProps<'button'>

/**
 * The class comes after the spread, so a `className` from the caller is dropped, while a `type`
 * such as "submit" replaces the default.
 */
export const SignupPrimaryButton = (props: ButtonProps) => (
  <button type="button" {...props} className={styles.primary} />
)

interface SecondaryButtonProps extends ButtonProps {
  leading: ReactNode
  background: string
  color: string
  border?: string
}

/**
 * The colours are taken out of the props for the style; a `style` or `className` left in `rest`
 * loses to the one set here.
 */
export const SignupSecondaryButton = ({
  leading,
  background,
  color,
  border,
  children,
  ...rest
}: SecondaryButtonProps) => (
  <button type="button" {...rest} className={styles.secondary} style={{ background, color, border }}>
    {leading}
    {children}
  </button>
)

interface DoneProps {
  /** Whether the person had an account before. */
  returning: boolean
  name?: string | null
  onContinue: () => void
}

/** A tick for something that is done, with rings around it. */
export const SignupMark = () => (
  <span className={styles.mark}>
    <PulseRing />
    <PulseRing offset={0.5} />
    <AppIcon icon="tick" size={48} label="" />
  </span>
)

/** The sheet's last step. */
export function SignupDoneView({ returning, name, onContinue }: DoneProps) {
  const texts = useTexts('common')
  const appName = flavour.productName
  // A new account ignores `name`. For a returning person null, undefined and an empty name all
  // count as none: "Ada" gets the greeting with a name, "" the plain one.
  const title = !returning ? texts.youreAllSet : name ? texts.welcomeBackName({ name }) : texts.welcomeBack
  return (
    <div className={`${styles.content} ${styles.centred}`}>
      <span className={styles.space} />
      <SignupMark />
      <h1 className={styles.title}>{title}</h1>
      <p className={styles.text}>{returning ? texts.yourAccountIsHere : texts.yourAppAccountIsReady({ appName })}</p>
      <span className={styles.space} />
      <div className={styles.end}>
        <SignupPrimaryButton onClick={onContinue}>
          {returning ? texts.continueToApp({ appName }) : texts.continue}
        </SignupPrimaryButton>
      </div>
    </div>
  )
}

interface RewardProps {
  reason: GateReason
  credits: number
}

/** Tells what a new account has earned. */
export function SignupRewardView({ reason, credits, onContinue }: RewardProps & { onContinue: () => void }) {
  // Only `signUpRewarded` changes the title; `signIn` would get the same welcome as
  // `signUpFreeCredits`.
  const texts = useTexts('common')
  const app = flavour.productName
  return (
    <div className={`${styles.content} ${styles.centred}`}>
      <span className={styles.glow} />
      <Confetti />
      <span className={styles.space} />
      <CreditsBadge credits={credits} />
      <h1 className={styles.title}>
        {reason === 'signUpRewarded' ? texts.rewardUnlocked : texts.welcomeTo({ name: app })}
      </h1>
      <p className={styles.text}>{texts.freeCreditsInAccount({ credits, app })}</p>
      <span className={styles.chip}>
        <AppIcon icon="lightning" size={16} label="" className={styles.bolt} />
        {texts.creditAmount({ credits })}
      </span>
      <span className={styles.space} />
      <div className={styles.end}>
        <SignupPrimaryButton onClick={onContinue}>{texts.continue}</SignupPrimaryButton>
      </div>
    </div>
  )
}

export function RewardAmountBadge({ reason, credits }: RewardProps) {
  const texts = useTexts('common')
  // Picks the text function, not a text: it is called with the credits below.
  const label = reason === 'signUpRewarded' ? texts.creditReward : texts.freeCredits
  return (
    <span className={styles.badge}>
      <span className={styles.pill}>{label({ credits })}</span>
    </span>
  )
}

/**
 * One round of a ring; an offset of 0.5 puts the second ring 1200 ms away from the first.
 */
const ringMs = 2400

/** A ring's size and strength at a moment between 0 and 1. */
const pulseAt = (moment: number): Pick<CSSProperties, 'scale' | 'opacity'> => ({
  scale: String(0.6 + 1.8 * moment),
  opacity: (1 - moment) * 0.8,
})

/** A ring that grows and fades, again and again; `offset` sets two of them apart. */
function PulseRing({ offset = 0 }: { offset?: number }) {
  const ring = useRef<HTMLSpanElement>(null)
  useClock(ring, { durationMs: ringMs, repeat: true }, (value) => {
    // The remainder wraps the shifted value: 0.75 with an offset of 0.5 becomes 0.25, which gives
    // scale 1.05 and opacity 0.6. Near 1 the opacity is almost 0, which hides the jump back to the
    // small size.
    if (ring.current) Object.assign(ring.current.style, pulseAt((value + offset) % 1))
  })
  return <span ref={ring} className={styles.ring} />
}
