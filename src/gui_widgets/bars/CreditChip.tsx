/*
 * Shows the credit balance as a glowing chip, with a progress ring in its place until a balance is
 * known. The hook starts a read for the current user id and listens for changes; both feed the
 * same state, which the chip renders.
 */
import { useEffect, useState } from 'react'
import { platform } from '@/app/environment'
import { BreathingGlow, ShineSweep, Sparkle } from '@/gui_widgets/animated/effects'
import { barServices } from '@/gui_widgets/bars/barServices'
import styles from '@/gui_widgets/bars/CreditChip.module.css'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** The balance of whoever is signed in; nothing while it is being read. */
function useCreditBalance(): number | undefined {
  const uid = useValue(platform().cloud.auth.user)?.uid
  // Keeps the uid beside the balance: after a change of user the old number no longer matches, so
  // the ring shows until a new one arrives.
  const [known, setKnown] = useState<{ uid: string | undefined; balance: number }>()
  useEffect(() => {
    const { creditBalance, readCreditBalance } = barServices()
    let mounted = true
    // A pending read cannot be cancelled, so an answer after cleanup is dropped here; null counts
    // as 0.
    const show = (balance: number | null) => mounted && setKnown({ uid, balance: balance ?? 0 })
    const stop = creditBalance.listen(show)
    readCreditBalance().then(show, () => show(creditBalance.value))
    return () => {
      mounted = false
      stop()
    }
  }, [uid])
  return known?.uid === uid ? known?.balance : undefined
}

export function CreditChip() {
  const texts = useTexts('common')
  const balance = useCreditBalance()
  // Compares with undefined because a balance of 0 has to show as a number.
  if (balance === undefined)
    return (
      <span className={styles.loading}>
        <ProgressRing size={16} label={texts.pleaseWait} />
      </span>
    )
  return (
    <span className={styles.badge} role="img" aria-label={texts.creditBalance({ credits: balance })}>
      <BreathingGlow color="#ffd035" />
      <ShineSweep>
        <span className={styles.chip}>
          <AppIcon icon="lightning" size={16} label="" className={styles.bolt} />
          {balance}
        </span>
      </ShineSweep>
      <Sparkle size={10} color="#ffd873" top={-3} right={2} />
    </span>
  )
}
