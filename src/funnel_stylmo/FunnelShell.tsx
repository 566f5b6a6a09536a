/*
 * Shows the try-on's three tabs in one page, with a bar to switch between them and a button that
 * starts a new look. The current tab decides the header, the screen that is logged and which page
 * is visible. A page is mounted at the first visit to its tab and then merely hidden, so its state
 * outlives a switch. Opened from the app's home, the shell has a smaller bar, and going back from
 * another tab leads to the home tab first.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { logScreenView } from '@/app/logging/analytics'
import { navigator } from '@/app/routing/navigator'
import { pushPage } from '@/app/routing/pages'
import funnel from '@/funnel_stylmo/funnel.module.css'
import { startTryOn } from '@/funnel_stylmo/navigation'
import { AiLabPage } from '@/funnel_stylmo/pages/AiLabPage'
import { HomePage } from '@/funnel_stylmo/pages/HomePage'
import { MyLooksPage } from '@/funnel_stylmo/pages/MyLooksPage'
import styles from '@/funnel_stylmo/pages/pages.module.css'
import { TryOnHeader, TryOnPageFrame, tryOnIcon } from '@/funnel_stylmo/views'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useLeaveGuard } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'

type FunnelTab = 'home' | 'aiLab' | 'myLooks'

/**
 * The names under which the tabs are logged. The record type makes a new tab without a name fail
 * to compile.
 */
const screens: Readonly<Record<FunnelTab, string>> = { home: 'sty_home', aiLab: 'sty_ailab', myLooks: 'sty_looks' }

interface FunnelShellProps {
  first?: FunnelTab
  /** As the app's home opens it: the way back leads there, and the bar is a small one. */
  isFull?: boolean
}

/** The try-on's own home with its tabs. */
export function FunnelShell({ first = 'home', isFull = false }: FunnelShellProps) {
  const texts = useTexts('stylmo')
  const { home, settings } = useTexts('common')
  const [tab, setTab] = useState<FunnelTab>(first)
  // In order of first visit. Tabs are added but not taken out, as removing one would unmount its
  // page and lose its state.
  const [visited, setVisited] = useState<readonly FunnelTab[]>([first])
  // Runs for the first tab too, and not when the current tab is tapped again, as `tab` then stays
  // the same.
  useEffect(() => logScreenView(screens[tab]), [tab])
  const switchTab = (next: FunnelTab) => {
    setTab(next)
    // A known tab gives back the same array: ['home'] becomes ['home', 'aiLab'] at the first visit
    // to the lab, and going home again leaves it so.
    setVisited((old) => (old.includes(next) ? old : [...old, next]))
  }
  const isAtHome = tab === 'home'
  // False holds the leaving back, because the step was spent on going to the home tab. This also
  // works if the shell began on another tab: the home page is then mounted now. From the home tab,
  // or in a shell that is not full, leaving goes ahead.
  useLeaveGuard(() => {
    if (!isFull || isAtHome) return true
    switchTab('home')
    return false
  })

  const item = (name: FunnelTab, icon: string, label: string) => (
    <button
      type="button"
      className={styles.tab}
      aria-current={tab === name ? 'page' : undefined}
      onClick={() => switchTab(name)}
    >
      <AppIcon icon={tryOnIcon(icon)} size={20} label="" />
      {label}
    </button>
  )
  // Making these elements mounts nothing. A page comes to life when its name is in `visited` and
  // it is rendered below.
  const pages: Readonly<Record<FunnelTab, ReactNode>> = {
    home: <HomePage />,
    aiLab: <AiLabPage />,
    myLooks: <MyLooksPage onAiLab={() => switchTab('aiLab')} />,
  }
  // The header's arrow asks the navigator to leave instead of switching the tab itself, so that
  // the guard above decides for it.
  return (
    <TryOnPageFrame
      scrolls={false}
      header={
        <TryOnHeader
          title={isAtHome ? texts.styleTryOn : undefined}
          icon={isAtHome ? 'nav_home' : 'chevron_left'}
          onBack={isAtHome || !isFull ? undefined : () => void navigator().leave()}
        />
      }
    >
      {visited.map((name) => (
        <TabPage key={name} shown={name === tab}>
          {pages[name]}
        </TabPage>
      ))}
      <nav className={`${styles.bar} ${isFull ? styles.capsule : ''}`}>
        {!isFull && item('home', 'nav_home', home)}
        {item('aiLab', 'nav_ai_lab', texts.aiLab)}
        <button type="button" className={styles.plus} aria-label={texts.newLook} onClick={() => void startTryOn()}>
          <AppIcon icon={tryOnIcon('plus')} size={22} label="" />
        </button>
        {item('myLooks', 'nav_my_looks', texts.myLooks)}
        {!isFull && (
          <button
            type="button"
            className={styles.tab}
            onClick={() => {
              // Settings are a page of their own and not a tab, so the effect that logs tabs does
              // not see them.
              logScreenView('sty_set')
              void pushPage('page_settings')
            }}
          >
            <AppIcon icon={tryOnIcon('nav_settings')} size={20} label="" />
            {settings}
          </button>
        )}
      </nav>
    </TryOnPageFrame>
  )
}

/** Stays as it was while another tab shows. */
const TabPage = ({ shown, children }: { shown: boolean; children: ReactNode }) => (
  <div className={funnel.body} hidden={!shown}>
    {children}
  </div>
)
