import { BalanceSliders } from '@/editing/panels/BalanceSliders'
import { useAdjustment } from '@/gui_editor_video/panels/useAdjustment'

/** Gives the film more or less of red, green and blue. */
export function Panel() {
  const [balance, change] = useAdjustment(['colorRed', 'colorGreen', 'colorBlue'], 'Colors')
  return <BalanceSliders balance={balance} onChange={change} />
}
