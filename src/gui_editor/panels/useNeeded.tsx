import { type DependencyList, type ReactNode, useState } from 'react'
import { logWarning } from '@/app/logging/log'
import styles from '@/editing/panels/panels.module.css'
import { Button } from '@/gui_widgets/controls/Button'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { useTexts } from '@/l10n/useTexts'

interface Wait {
  /** What goes on, where that takes long enough to ask. */
  label: string
  cancel: () => void
}

/** What a panel cannot do without. `waiting` stands in its place until it is there: a ring, or a way to try again. */
export function useNeeded<T>(
  load: () => Promise<T>,
  deps: DependencyList,
  wait?: Wait,
): { value: T | undefined; waiting: ReactNode } {
  const texts = useTexts('common')
  const [tries, setTries] = useState({ count: 0, hasFailed: false })
  const value = useLoaded(load, [...deps, tries.count], {
    failed(error) {
      logWarning('A tool cannot do without this', error)
      setTries(({ count }) => ({ count, hasFailed: true }))
    },
  })
  const waiting = tries.hasFailed ? (
    <div className={styles.failed}>
      <p className={styles.hint}>{texts.partCouldNotLoad}</p>
      <Button size="small" icon="refresh" onClick={() => setTries({ count: tries.count + 1, hasFailed: false })}>
        {texts.tryAgain}
      </Button>
    </div>
  ) : wait ? (
    <div className={styles.looking}>
      <ProgressRing size={32} label={wait.label} />
      <p>{wait.label}</p>
      <Button size="small" icon="cancel" onClick={wait.cancel}>
        {texts.cancel}
      </Button>
    </div>
  ) : (
    <ProgressRing size={32} className={styles.waiting} />
  )
  return { value, waiting }
}
