import { useEffect, useRef } from 'react'
import { platform } from '@/app/environment'
import { logScreenView } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { withTimeout } from '@/app/logging/runner'
import { milestones } from '@/app/milestones'
import { navigator } from '@/app/routing/navigator'
import { buildPage, pageRouteName } from '@/app/routing/pages'
import { startStatic } from '@/startup/staticStart'
import styles from './SplashPage.module.css'

const longestAnimationSeconds = 10

/** Stands until home is there. Neither a broken picture nor a broken animation holds the start. */
export function SplashPage() {
  const mark = useRef<HTMLImageElement>(null)

  useEffect(() => {
    const { splashAnimation, initContext } = milestones()
    const start = async () => {
      await mark.current
        ?.decode()
        .catch((error) => logWarning('Splash image failed to load; removing native splash anyway.', error))
      platform().device.showFirstFrame()
      initContext.complete()
      void milestones().initStatic.run(startStatic)
      const animations = mark.current?.getAnimations() ?? []
      const played = Promise.all(animations.map((animation) => animation.finished))
      const { late } = await withTimeout(
        played.catch(() => {}),
        longestAnimationSeconds,
      )
      if (late) logWarning('Splash animation timed out; continuing startup.')
      splashAnimation.complete()
      logScreenView('splash')
      await leaveSplash()
    }
    start()
      .catch((error) => logWarning('Onboarding walkthrough/popup failed', error))
      .finally(() => {
        splashAnimation.complete()
        milestones().walkthrough.complete()
      })
    return () => splashAnimation.complete()
  }, [])

  return (
    <div className={styles.splash}>
      <img ref={mark} className={styles.mark} src="/assets/icons/appIcon.svg" alt="" />
    </div>
  )
}

async function leaveSplash(): Promise<void> {
  const content = await buildPage('page_init_base')
  if (content) navigator().replaceAll({ name: pageRouteName('page_init_base'), kind: 'page', content })
}
