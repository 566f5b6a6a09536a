import { useEffect, useRef, useState } from 'react'
import { platform } from '@/app/environment'
import { logScreenView } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { Deferred } from '@/app/logging/runner'
import { milestones } from '@/app/milestones'
import { navigator } from '@/app/routing/navigator'
import { buildPage, pageRouteName } from '@/app/routing/pages'
import { LottieView } from '@/gui_widgets/animated/LottieView'
import { startStatic } from '@/startup/staticStart'
import styles from './SplashPage.module.css'

/** The second one stands in for the first. */
const animations = ['/assets/splash/splash.json', '/assets/lotties/splash2.json']
const longestAnimationSeconds = 10

/**
 * Stands until home is there. The launch screen of index.html looks like the animation's first picture and stays until
 * that is drawn. Neither a broken picture nor a broken animation holds the start.
 */
export function SplashPage() {
  const still = useRef<HTMLImageElement>(null)
  const [drawn] = useState(() => new Deferred())
  const [attempt, setAttempt] = useState(0)
  const animation = animations[attempt]

  useEffect(() => {
    const { splashAnimation, initContext, initStatic, walkthrough } = milestones()
    const leaveLaunchScreen = async () => {
      await still.current
        ?.decode()
        .catch((error) => logWarning('Splash image failed to load; removing native splash anyway.', error))
      await drawn.promise
      platform().device.showFirstFrame()
      initContext.complete()
      void initStatic.run(startStatic)
    }
    const start = async () => {
      // Home loads while the animation plays, not before.
      const home = drawn.promise.then(() => buildPage('page_init_base'))
      if (!(await splashAnimation.settled(longestAnimationSeconds)))
        logWarning('Splash animation timed out; continuing startup.')
      splashAnimation.complete()
      drawn.complete()
      logScreenView('splash')
      const content = await home
      if (content) navigator().replaceAll({ name: pageRouteName('page_init_base'), kind: 'page', content })
    }
    void leaveLaunchScreen()
    start()
      .catch((error) => logWarning('Onboarding walkthrough/popup failed', error))
      .finally(() => walkthrough.complete())
    return () => splashAnimation.complete()
  }, [drawn])

  const onFail = () => {
    logWarning(
      attempt === 0
        ? 'Splash animation failed to load; trying fallback.'
        : 'Fallback splash animation failed to load; continuing startup.',
    )
    setAttempt(attempt + 1)
    if (attempt + 1 === animations.length) milestones().splashAnimation.complete()
  }
  return (
    <div className={styles.splash}>
      <img ref={still} className={styles.still} src="/assets/splash/splash.png" alt="" />
      {animation && (
        <LottieView
          key={animation}
          src={animation}
          repeat={false}
          onReady={() => drawn.complete()}
          onEnd={() => milestones().splashAnimation.complete()}
          onFail={onFail}
        />
      )}
    </div>
  )
}
