import type { ReactNode } from 'react'
import { logWarning } from '@/app/logging/log'
import { checkPageRequest } from '@/remote_ui/packages/surfaces'
import type { Values } from '@/remote_ui/view/liveValues'
import { navigateFromHome } from '@/remote_ui/view/navigation'
import { openUrlAction } from '@/remote_ui/view/openUrl'
import { RemotePageHost } from '@/remote_ui/view/RemotePageHost'
import { type PageRequest, pageSurfaceData } from '@/remote_ui/view/surfaceRequest'

/** What the app does for the actions of a page, by the name that the layout gives them. */
export type ActionHandlers = Readonly<Record<string, (args: Values) => void>>

interface RemoteSurfaceViewProps extends PageRequest {
  actions?: ActionHandlers
  /** Called when the page cannot show after all; whoever opened it closes it. Without it an error shows. */
  onNothing?: () => void
  /** Shows while no layout can. */
  builtIn?: ReactNode
}

/** A page of a package in the midst of native interface, fed with the data, actions and pieces of its surroundings. */
export function RemoteSurfaceView({ actions = {}, onNothing, builtIn, ...request }: RemoteSurfaceViewProps) {
  const { package: key, page, data, slots } = request
  return (
    <RemotePageHost
      key={key}
      entry={checkPageRequest(key, page)}
      page={page}
      dataOf={(result, surroundings) => pageSurfaceData(result, surroundings, data)}
      onEvent={(name, args) => handlePageEvent(`${key}/${page}`, actions, name, args)}
      slots={slots}
      onNothing={onNothing}
      builtIn={builtIn}
    />
  )
}

function handlePageEvent(page: string, actions: ActionHandlers, name: string, args: Values): void {
  if (name === 'navigate') {
    void navigateFromHome(args)
    return
  }
  if (name !== 'action') {
    logWarning(`rfw page ${page} fired unhandled event "${name}"`)
    return
  }
  const { id } = args
  if (typeof id === 'string' && Object.hasOwn(actions, id)) actions[id]!(args)
  else if (id === 'openUrl') void openUrlAction(args.url, args.title)
  else logWarning(`rfw page ${page} fired unknown action "${id}"`)
}
