/*
 * Shows a newcomer a card with a greeting, a few pictures to swipe through and one main button.
 * The feature passed in is turned into a variant, and that single choice decides the text, the
 * pictures, the label of the main button and where it leads. The second button depends on it too:
 * most variants offer a plain way out, while organic offers signing up if there is an offer.
 */
import { useState } from 'react'
import { type Door, leadsSomewhere, openDoor } from '@/app/routing/doors'
import { pushPage } from '@/app/routing/pages'
import { PageCarousel } from '@/gui_widgets/animated/PageCarousel'
import { PageDots } from '@/gui_widgets/animated/PageDots'
import { Button } from '@/gui_widgets/controls/Button'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { PopupCard } from '@/gui_widgets/popups/PopupCard'
import { useClose } from '@/gui_widgets/routeContext'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import styles from '@/home/welcome/WelcomePopup.module.css'
import { useTexts } from '@/l10n/useTexts'
import { popupHooks } from '@/remote_ui/popups/hooks'
import { type OnboardingVariant, onboardingVariantOf, signUpOffer, welcomeTextOf } from '@/remote_ui/popups/popupTexts'

const creditMark = '%CREDIT%'

/**
 * The length of a list also sets the number of dots. Names serve as React keys, so none may occur
 * twice in one list.
 */
const heroes: Readonly<Record<OnboardingVariant, readonly string[]>> = {
  editor: ['editor1', 'editor2', 'editor3'],
  avatar: ['editor1', 'avatar2', 'avatar3'],
  beauty: ['editor1', 'beauty2', 'beauty3'],
  organic: ['editor1', 'editor2', 'editor3'],
}

/**
 * The check for whether the editor can be reached and the opening itself share this door, so they
 * cannot disagree.
 */
const editor: Door = ['page_editor_init', { imageSource: 'gallery', isVideo: false }]
const openEditor = () => openDoor(editor)

/** Greets somebody new, in the words that suit what brought them here. */
export function WelcomePopup({ feature }: { feature: string }) {
  // The avatar variant skips the check below because its button leads to another page. Without an
  // editor, beauty turns into organic as a whole, with its text, pictures and button.
  const wanted = onboardingVariantOf(feature)
  // Nobody is led to an editor that is not there.
  const variant = wanted === 'avatar' || leadsSomewhere(editor) ? wanted : 'organic'
  const app = useTexts('app')
  const close = useClose()
  const [page, setPage] = useState(0)
  // Only the chosen entry's run is ever called. That of organic does nothing, so its main button
  // just closes the popup.
  const { action, run } = {
    editor: { action: app.startEditingNow, run: openEditor },
    avatar: { action: app.checkoutAiPhotos, run: () => pushPage('page_init_avatars') },
    beauty: { action: app.perfectYourLook, run: openEditor },
    organic: { action: app.startYourJourney, run: () => {} },
  }[variant]
  // Passed as a function, so React asks for the offer when the popup first appears and keeps the
  // answer while swiping renders it again.
  const [offer] = useState(signUpOffer)
  return (
    <PopupCard className={styles.card}>
      <h2 className="textStyle04">{app.welcomeTitle}</h2>
      <p className={styles.text}>{withCreditIcon(welcomeTextOf(variant))}</p>
      <div className={styles.pictures}>
        <PageCarousel
          loop={false}
          onChange={setPage}
          pages={heroes[variant].map((name) => (
            <MediaImage key={name} src={`assets/onboarding/hero/${name}.png`} fit="cover" width="100%" height="100%" />
          ))}
        />
      </div>
      <PageDots
        count={heroes[variant].length}
        active={page}
        color="var(--surface3)"
        color0="var(--accent-ink)"
        color1="var(--accent-ink)"
      />
      <Button
        kind="next"
        wide
        onClick={() => {
          // Closing comes first, so that it is asked for before run pushes another page on top.
          close()
          void run()
        }}
      >
        {action}
      </Button>
      {variant !== 'organic' ? (
        <Button kind="text" wide onClick={() => close()}>
          {app.takeALookAround}
        </Button>
      ) : (
        offer && (
          <Button
            kind="text"
            wide
            onClick={() => {
              // The hook is looked up at the tap and may be absent; the button then only closes
              // the popup.
              close()
              void popupHooks().actions.onbSignUp?.({})
            }}
          >
            {offer}
          </Button>
        )
      )}
    </PopupCard>
  )
}

/** Puts the credit icon in place of the first mark; any other stays as it is written. */
function withCreditIcon(text: string) {
  // In "Get 5 %CREDIT% free" the mark is found at 6 and is 8 long, so the text goes on from 14. A
  // mark at the very start gives 0, which still counts as found.
  const at = text.indexOf(creditMark)
  if (at < 0) return text
  return (
    <>
      {text.slice(0, at)}
      <AppIcon icon="lightning" size={16} active label="" className={styles.credit} />
      {text.slice(at + creditMark.length)}
    </>
  )
}
