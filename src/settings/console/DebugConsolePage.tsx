import { type ReactNode, useEffect } from 'react'
import { Card } from '@/gui_widgets/controls/Card'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { WidgetGallery } from '@/remote_ui/widgets/WidgetGallery'
import { AuthenticationScreen } from '@/settings/console/AuthenticationScreen'
import { ConsolePage, openConsolePage } from '@/settings/console/ConsolePage'
import styles from '@/settings/console/DebugConsolePage.module.css'
import { LogViewerPage } from '@/settings/console/LogViewerPage'
import { RemoteConfigOverrideScreen } from '@/settings/console/RemoteConfigOverrideScreen'

interface Tool {
  icon: string
  title: string
  text: string
  page: ReactNode
}

const logs: Tool = {
  icon: 'feedback',
  title: 'View Logs',
  text: 'View and share application logs',
  page: <LogViewerPage />,
}

const tools: readonly Tool[] = [
  logs,
  {
    icon: 'effect',
    title: 'Remote UI',
    text: 'Every widget that published layouts can use',
    page: (
      <ConsolePage title="Remote UI">
        <WidgetGallery />
      </ConsolePage>
    ),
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
