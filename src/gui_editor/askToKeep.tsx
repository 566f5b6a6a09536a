/*
 * Shows a popup with the price on its button, and passes the choice back as a promise: true to
 * keep, false to discard.
 */
import { Button } from '@/gui_widgets/controls/Button'
import { PopupActions, PopupCard } from '@/gui_widgets/popups/PopupCard'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'

/** Asks whoever leaves a tool whether what it has made is worth its price. Nothing means that they stay. */
export const askToKeep = (tool: string, price: number): Promise<boolean | null | undefined> =>
  showAppPopup<boolean>(<KeepQuestion tool={tool} price={price} />, { routeName: 'keep_work' })

function KeepQuestion({ tool, price }: { tool: string; price: number }) {
  const [common, texts] = [useTexts('common'), useTexts('editor')]
  // Closes the popup with the given value, which becomes the result of `askToKeep`. Discarding
  // must therefore answer false explicitly, since no answer counts as staying.
  const answer = useClose<boolean>()
  return (
    <PopupCard>
      <h2 className="textStyle10">{texts.keepWork({ tool })}</h2>
      <PopupActions>
        <Button onClick={() => answer(false)}>{common.discard}</Button>
        <Button kind="filled" price={price} onClick={() => answer(true)}>
          {texts.keep}
        </Button>
      </PopupActions>
    </PopupCard>
  )
}
