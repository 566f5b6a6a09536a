/*
 * Draws three sliders and a row of swatches over one balance that the parent holds. A slider
 * replaces its own channel and keeps the other two, while a swatch replaces the whole balance. No
 * selected colour is stored: it is worked out from the balance at each render, so moving a slider
 * can also select or deselect a swatch.
 */
import { type Balance, balanceTowards, evenBalance, isEven } from '@/editing/panels/balance'
import { ColorSwatches, swatchColors } from '@/editing/panels/ColorSwatches'
import { OptionSlider } from '@/editing/panels/OptionSlider'
import styles from '@/editing/panels/panels.module.css'
import { useTexts } from '@/l10n/useTexts'

interface BalanceSlidersProps {
  balance: Balance
  onChange: (balance: Balance) => void
}

/** More or less of red, green and blue: by hand, or all at once towards a colour. */
export function BalanceSliders({ balance, onChange }: BalanceSlidersProps) {
  const [common, editor] = [useTexts('common'), useTexts('editor')]
  // Each key must be a field of Balance, which "as const" lets the compiler check where
  // balance[key] is read.
  const channels = [
    ['colorRed', common.red, 'linear-gradient(to right, #00bcd4, #9e9e9e, #f44336)'],
    ['colorGreen', editor.green, 'linear-gradient(to right, #e91e63, #9e9e9e, #4caf50)'],
    ['colorBlue', editor.blue, 'linear-gradient(to right, #ffc107, #9e9e9e, #2196f3)'],
  ] as const
  // All three channels must match exactly. A colour whose own balance is even never matches, or it
  // would look selected while nothing is shifted.
  const same = (color: string) => {
    const one = balanceTowards(color)
    return !isEven(one) && channels.every(([key]) => one[key] === balance[key])
  }
  return (
    <div className={styles.panel}>
      <div className={styles.channels}>
        {channels.map(([key, label, gradient]) => (
          <OptionSlider
            key={key}
            label={label}
            min={-50}
            max={50}
            gradient={gradient}
            value={balance[key]}
            onChange={(value) => onChange({ ...balance, [key]: value })}
          />
        ))}
      </div>
      <ColorSwatches
        selected={swatchColors.find(same) ?? null}
        onSelect={(color) => onChange(same(color) ? evenBalance : balanceTowards(color))}
      />
    </div>
  )
}
