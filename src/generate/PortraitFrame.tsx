import { type ReactNode, useState } from 'react'
import type { FeatureKind } from '@/app/features'
import { navigator } from '@/app/routing/navigator'
import { replacePage } from '@/app/routing/pages'
import { usePortraitLayout } from '@/app/screen'
import type { ShownResult } from '@/generate/usePortraitRun'
import { FeaturePageScaffold } from '@/gui_widgets/bars/scaffolds'
import { useValue, ValueNotifier } from '@/platform/notifier'

interface PortraitFrameProps {
  title: string
  feature: FeatureKind
  /** On a phone the way back leads over the other results of the project, once there is one. */
  leadsToResults?: boolean
  /** Opens the feature's projects. */
  onProjects?: () => void
  children: (result: ShownResult) => ReactNode
}

/** Frames a portrait page that stands alone: its title, and what can be done with its result. */
export function PortraitFrame({ title, feature, leadsToResults, onProjects, children }: PortraitFrameProps) {
  const [result] = useState<ShownResult>(() => new ValueNotifier<string | null>(null))
  const path = useValue(result)
  const portrait = usePortraitLayout()
  const back = () => {
    if (leadsToResults && portrait && path) void replacePage('page_result_avatars')
    else void navigator().leave()
  }
  return (
    <FeaturePageScaffold
      title={title}
      backIcon="back_arrow"
      onBack={back}
      feature={feature}
      backdrop
      media={{ feature, path, onReported: () => (result.value = null) }}
      onProjects={onProjects}
    >
      {children(result)}
    </FeaturePageScaffold>
  )
}
