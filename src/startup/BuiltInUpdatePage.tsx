import { openStoreListing } from '@/app/externalLinks'
import { Button } from '@/gui_widgets/controls/Button'
import { KitText } from '@/gui_widgets/controls/KitText'
import { PopupActions, PopupCard } from '@/gui_widgets/popups/PopupCard'
import { useTexts } from '@/l10n/useTexts'

/** Stands over the app when the installed version can no longer be used. There is no way around it. */
export function BuiltInUpdatePage() {
  const texts = useTexts('common')
  return (
    <PopupCard>
      <h2>
        <KitText style="textStyle10">{texts.updateRequired}</KitText>
      </h2>
      <KitText style="textStyle11" maxLines={4}>
        {texts.youMustUpdateYourApp}
      </KitText>
      <PopupActions>
        <Button kind="next" onClick={openStoreListing}>
          {texts.updateNow}
        </Button>
      </PopupActions>
    </PopupCard>
  )
}
