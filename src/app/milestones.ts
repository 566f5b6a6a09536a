import { service } from '@/app/environment'
import { TimeoutRunner } from '@/app/logging/runner'

/** Steps of the start that other code waits for. Every one ends, also when its work fails. */
export const milestones = service(() => ({
  /** Files, stores and the cloud can be used; the log writes its file. */
  ioReady: new TimeoutRunner('vexa_io_init_immediate'),
  /** Signed in, configuration fetched, pending jobs restored. */
  ioBackground: new TimeoutRunner('vexa_io_init_background'),
  signedIn: new TimeoutRunner('vexa_io_init_auth'),
  /** The first page has been drawn. */
  initContext: new TimeoutRunner('initContext'),
  splashAnimation: new TimeoutRunner('splashAnimation'),
  /** What follows the first page: models, restored jobs, the welcome gift. */
  initStatic: new TimeoutRunner('initStatic'),
  /** Onboarding is over and home stands. */
  walkthrough: new TimeoutRunner('wt_view'),
  /** Questions of the start (permissions, consent) are answered. */
  startupPrompts: new TimeoutRunner('startupPrompts', 60),
  pageHome: new TimeoutRunner('pageHome'),
}))

export function readinessSnapshot(): Record<string, boolean> {
  const { splashAnimation, walkthrough, initStatic, initContext, pageHome } = milestones()
  return {
    splash: splashAnimation.isDone,
    wt_view: walkthrough.isDone,
    init_static: initStatic.isDone,
    init_context: initContext.isDone,
    page_home: pageHome.isDone,
  }
}
