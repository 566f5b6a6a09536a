/*
 * Draws the start page of the debug console: a set of cards, one for each entry of a fixed list.
 * An entry carries both what its card shows and the page element it leads to, so a tap on a card
 * and the jump to the log go through the same small opening function. The page holds no state; its
 * one prop decides whether the log opens without a tap.
 */
import { type ReactNode, useEffect } from 'react'
import { Card } from '@/gui_widgets/controls/Card'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { AuthenticationScreen } from '@/settings/console/AuthenticationScreen'
import { ConsolePage, openConsolePage } from '@/settings/console/ConsolePage'
import { CreditQuotaPage } from '@/settings/console/CreditQuotaPage'
import styles from '@/settings/console/DebugConsolePage.module.css'
import { DebugSettingsPage } from '@/settings/console/DebugSettingsPage'
import { FileBrowserPage } from '@/settings/console/FileBrowserPage'
import { LogViewerPage } from '@/settings/console/LogViewerPage'
import { RemoteConfigOverrideScreen } from '@/settings/console/RemoteConfigOverrideScreen'
import { RemoteUiTestingScreen } from '@/settings/console/RemoteUiTestingScreen'
import { SystemInfoPage } from '@/settings/console/SystemInfoPage'

/**
 * The title serves as the card's heading, as its React key and as the title handed on with the
 * page, so two tools must not share one.
 */
interface Tool {
  icon: string
  title: string
  text: string
  /**
   * Made once, when the module loads. The element is only a description; its component mounts when
   * the element is drawn.
   */
  page: ReactNode
}

/**
 * Has a name of its own because the effect of the page opens it directly, without searching the
 * list.
 */
const logs: Tool = {
  icon: 'feedback',
  title: 'View Logs',
  text: 'View and share application logs',
  page: <LogViewerPage />,
}

const tools: readonly Tool[] = [
  logs,
  {
    icon: 'info',
    title: 'System Information',
    text: 'View and copy system information (tokens, device info, etc.)',
    page: <SystemInfoPage />,
  },
  {
    icon: 'folder',
    title: 'Browse Files',
    text: 'Browse application files and directories',
    page: <FileBrowserPage />,
  },
  {
    icon: 'bug',
    title: 'Debug Settings',
    text: 'Configure debug options and app behavior',
    page: <DebugSettingsPage />,
  },
  {
    icon: 'lightning',
    title: 'Credits',
    text: 'View, set and reset credit balances',
    page: <CreditQuotaPage />,
  },
  {
    icon: 'effect',
    title: 'Remote UI',
    text: 'Test walkthroughs and the widgets of published layouts',
    page: <RemoteUiTestingScreen />,
  },
  {
    icon: 'settings',
    title: 'Remote Config',
    text: 'Override remote configuration values',
    page: <RemoteConfigOverrideScreen />,
  },
  {
    icon: 'profile',
    title: 'Authentication',
    text: 'Test auth flows and view user state',
    page: <AuthenticationScreen />,
  },
]

const openTool = ({ title, page }: Tool) => void openConsolePage(title, page)

/** What those who build the app look into, on the device where something went wrong. */
export function DebugConsolePage({ openLogViewer }: { openLogViewer: boolean }) {
  // Runs after the console has been drawn, and again only if the flag changes, so a redraw with
  // the same flag does not open the log a second time.
  useEffect(() => {
    if (openLogViewer) openTool(logs)
  }, [openLogViewer])
  return (
    <ConsolePage title="Debug Console">
      {tools.map((tool) => (
        <Card key={tool.title} className={styles.tool} onClick={() => openTool(tool)}>
          <AppIcon icon={tool.icon} label="" />
          <strong>{tool.title}</strong>
          <span>{tool.text}</span>
        </Card>
      ))}
    </ConsolePage>
  )
}
