import type { ReactNode } from 'react'
import { platform } from '@/app/environment'
import type { FeatureKind } from '@/app/features'
import { flavour } from '@/app/flavour'
import { navigator } from '@/app/routing/navigator'
import { pageRouteName, pushPage } from '@/app/routing/pages'
import { usePortraitLayout } from '@/app/screen'
import { barServices, featureShortcuts } from '@/gui_widgets/bars/barServices'
import { CreditChip } from '@/gui_widgets/bars/CreditChip'
import { FeatureSwitcher } from '@/gui_widgets/bars/FeatureSwitcher'
import { HeaderBackground } from '@/gui_widgets/bars/HeaderBackground'
import styles from '@/gui_widgets/bars/InitAppBar.module.css'
import { Button } from '@/gui_widgets/controls/Button'
import { HiddenTapSwitch } from '@/gui_widgets/controls/HiddenTapSwitch'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { KitText } from '@/gui_widgets/controls/KitText'
import { AppLogo } from '@/gui_widgets/images/AppLogo'
import { useRoute } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

export interface InitAppBarProps {
  title?: string
  /** In place of the title text. */
  titleView?: ReactNode
  /** Stands before the title. */
  titleIcon?: ReactNode
  /** In place of the home or menu button. */
  leading?: ReactNode
  /** The way back, which is a house where it leads home; with a function, that is what it does. */
  home?: boolean | (() => void)
  /** A way to the settings; with a function, that is what it does. */
  menu?: boolean | (() => void)
  /** Opens the feature's projects. */
  onProjects?: () => void
  showCredits?: boolean
  /** Off, the bar fades out and lets touches through. */
  visible?: boolean
  /** The portrait or the landscape form, whatever the screen. */
  compact?: boolean
  /** Fades out over the page below. */
  gradient?: boolean
  /** The title of the page stands in another bar below. */
  isAbove?: boolean
  /** Lets the landscape form lead to other features, starting from this one. */
  feature?: FeatureKind
}

/** The app's own top bar. */
export function InitAppBar(props: InitAppBarProps) {
  const portrait = usePortraitLayout()
  const { visible = true, compact = portrait } = props
  return (
    <div className={`${styles.bar} ${visible ? '' : styles.hidden}`} inert={!visible}>
      {compact ? <CompactBar {...props} /> : <WideBar {...props} />}
    </div>
  )
}

const goHome = () => navigator().popToFirst()

/** The settings slide in from the side, like the menu that they are. */
function openMenu(): void {
  if (navigator().top?.name !== pageRouteName('page_settings')) void pushPage('page_settings', {}, { drawer: true })
}

const actionOf = (setting: boolean | (() => void) | undefined, usual: () => void) =>
  typeof setting === 'function' ? setting : usual

function CompactBar({
  title,
  titleView,
  titleIcon,
  leading,
  home,
  menu,
  onProjects,
  showCredits,
  gradient,
}: InitAppBarProps) {
  const { back } = useTexts('common')
  const route = useRoute()
  const fromElsewhere = home === true && navigator().routes.value.findIndex(({ key }) => key === route?.key) > 1
  const button =
    leading ??
    (home ? (
      <IconButton
        icon={fromElsewhere ? 'back_arrow' : 'home'}
        label={fromElsewhere ? back : undefined}
        size={40}
        directional={fromElsewhere}
        onClick={actionOf(home, () => void navigator().leave())}
      />
    ) : (
      menu && <IconButton icon="menu" size={40} onClick={actionOf(menu, openMenu)} />
    ))
  return (
    <HeaderBackground compact gradient={gradient} color={gradient ? undefined : 'var(--panel)'}>
      <div className={styles.row}>
        <div className={styles.side}>{button}</div>
        <h1 className={styles.title}>
          <HiddenTapSwitch onSwitch={() => barServices().toggleLogging()}>
            {titleView ?? (
              <>
                {titleIcon}
                <KitText mode="fit" minSize={15}>
                  {title ?? flavour.productName}
                </KitText>
              </>
            )}
          </HiddenTapSwitch>
        </h1>
        <div className={`${styles.side} ${styles.end}`}>
          {showCredits && <CreditChip />}
          {onProjects && <IconButton icon="folder" size={40} onClick={() => onProjects()} />}
        </div>
      </div>
    </HeaderBackground>
  )
}

function WideBar({ title, home, onProjects, feature, isAbove }: InitAppBarProps) {
  const texts = useTexts('common')
  const user = useValue(platform().cloud.auth.user)
  const shortcuts = useValue(featureShortcuts())
  const signedIn = user && !user.isAnonymous
  const services = barServices()
  return (
    <HeaderBackground compact={false} gradient>
      <div className={`${styles.wideRow} ${styles.centred}`}>
        <button type="button" className={styles.logo} aria-label={texts.home} onClick={goHome}>
          <AppLogo width={122} height={36} />
        </button>
        {feature && <FeatureSwitcher shortcuts={shortcuts} current={feature} title={title} />}
        {!isAbove && (
          <h1 className={title && !feature ? styles.wideTitle : 'unseen'}>
            <KitText>{title ?? flavour.productName}</KitText>
          </h1>
        )}
        <div className={styles.actions}>
          <CreditChip />
          {onProjects && <IconButton icon="folder" onClick={() => onProjects()} />}
          {home ? (
            <Button kind="text" onClick={actionOf(home, goHome)}>
              {texts.home}
            </Button>
          ) : (
            flavour.webSite && (
              <Button kind="text" onClick={() => services.openMoreApps()}>
                {texts.apps}
              </Button>
            )
          )}
          {signedIn ? (
            <Button icon="profile" onClick={() => services.openAccount()}>
              {user.displayName || texts.profile}
            </Button>
          ) : (
            <Button onClick={() => services.signIn()}>{texts.signIn}</Button>
          )}
          <IconButton icon="menu" onClick={openMenu} />
        </div>
      </div>
    </HeaderBackground>
  )
}
