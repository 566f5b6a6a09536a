/*
 * Turns the balance sliders into a live tune preview. An even balance clears the preview, so
 * sliders put back to the start leave no edit that does nothing.
 */
import { useEffect } from 'react'
import { BalanceSliders } from '@/editing/panels/BalanceSliders'
import { type Balance, evenBalance, isEven } from '@/editing/panels/balance'
import { useTried } from '@/editing/toolSession'
import { useSession } from '@/gui_editor/session/useSession'

/** Gives a photo more or less of red, green and blue. */
export function Panel() {
  const session = useSession()
  const [balance, setBalance] = useTried(session, evenBalance)
  useEffect(() => {
    void session.drawLive()
  }, [session])
  const change = (next: Balance) => {
    setBalance(next)
    session.preview(isEven(next) ? null : { tune: next })
  }
  return <BalanceSliders balance={balance} onChange={change} />
}
