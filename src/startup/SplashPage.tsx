/*
 * Covers the start of the app until home can take its place. Two async paths run side by side and
 * meet in one Deferred: the first picture being drawn lets the launch screen go and lets home
 * begin to load. The animation's end, or its time limit, then opens the way to home or to the
 * walkthrough. Milestones tell the rest of the app how far the start has come. If home fails or
 * takes too long, a retry message appears over the splash.
 */
import { useEffect, useRef, useState } from 'react'
import { platform } from '@/app/environment'
import { flavour } from '@/app/flavour'
import { logScreenView } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { Deferred } from '@/app/logging/runner'
import { milestones } from '@/app/milestones'
import { navigator } from '@/app/routing/navigator'
import { buildPage, pageRouteName } from '@/app/routing/pages'
import { Confetti } from '@/gui_widgets/animated/effects'
import { LottieView } from '@/gui_widgets/animated/LottieView'
import { Button } from '@/gui_widgets/controls/Button'
import { textsOf } from '@/l10n/useTexts'
import { startAnew } from '@/startup/ioStart'
import { startStatic } from '@/startup/staticStart'
import { runWalkthrough, shouldRunWalkthrough } from '@/startup/walkthrough'
import styles from './SplashPage.module.css'

/** The second one stands in for the first. */
const animations = ['/assets/splash/splash.json', '/assets/lotties/splash2.json']
/**
 * The limit keeps an animation that never reports its end from blocking the start.
 */
const longestAnimationSeconds = 10
/** After this long without home a person wants to know, and may want to begin again. */
const patienceMs = 20_000

/**
 * Stands until home is there. The launch screen of index.html looks like the animation's first picture and stays until
 * that is drawn. Neither a broken picture nor a broken animation holds the start.
 */
export function SplashPage() {
  const still = useRef<HTMLImageElement>(null)
  // The initializer keeps one Deferred over all renders. Both the effect and the animation's
  // onReady must use the same one.
  const [drawn] = useState(() => new Deferred())
  const [attempt, setAttempt] = useState(0)
  const [stuck, setStuck] = useState(false)
  // Undefined once both files have failed (attempt 2), and then no animation is rendered.
  const animation = animations[attempt]

  useEffect(() => {
    const { splashAnimation, initContext, initStatic, walkthrough } = milestones()
    const leaveLaunchScreen = async () => {
      // A picture that cannot be decoded is only logged, so the launch screen still goes.
      await still.current
        ?.decode()
        .catch((error) => logWarning('Splash image failed to load; removing native splash anyway.', error))
      await drawn.promise
      platform().device.showFirstFrame()
      initContext.complete()
      void initStatic.run(startStatic)
    }
    const giveUp = (error: unknown) => {
      logWarning('Home could not be loaded', error)
      setStuck(true)
    }
    const start = async () => {
      // Home loads while the animation plays, not before.
      const home = drawn.promise.then(() => buildPage('page_init_base')).catch(giveUp)
      // The wait ends when the animation finishes, when both files have failed, or after 10
      // seconds.
      if (!(await splashAnimation.settled(longestAnimationSeconds)))
        logWarning('Splash animation timed out; continuing startup.')
      splashAnimation.complete()
      // Needed when no animation ever became ready: without it neither the launch screen would go
      // nor home begin to load.
      drawn.complete()
      logScreenView('splash')
      const content = await home
      // giveUp returns nothing, so a failed home ends here. The splash stays with its retry
      // button, and the walkthrough milestone stays open.
      if (!content) return
      const first = { name: pageRouteName('page_init_base'), kind: 'page', content } as const
      if (!shouldRunWalkthrough()) navigator().replaceAll(first)
      else {
        // Home comes beneath the walkthrough: seen for a moment only, it would confuse.
        const showHome = () => {
          // Can be called more than once. With 'splash, walkthrough' it swaps the splash for home;
          // when home is already at the bottom it does nothing.
          if (navigator().routes.value[0]?.name !== first.name) navigator().replaceFirst(first)
        }
        await runWalkthrough(showHome).catch((error) => logWarning('The walkthrough could not be shown', error))
        // Brings home in even when the walkthrough failed or ended without calling showHome, so
        // nobody is left on the splash.
        showHome()
      }
      walkthrough.complete()
    }
    void leaveLaunchScreen()
    // Runs apart from the loading, so a request that neither succeeds nor fails still leads to the
    // message after 20 seconds.
    const patience = setTimeout(() => setStuck(true), patienceMs)
    void start()
    return () => {
      clearTimeout(patience)
      // Anything still waiting for the animation is released when the page goes away early.
      splashAnimation.complete()
    }
  }, [drawn])

  const onFail = () => {
    logWarning(
      attempt === 0
        ? 'Splash animation failed to load; trying fallback.'
        : 'Fallback splash animation failed to load; continuing startup.',
    )
    setAttempt(attempt + 1)
    // After the first failure 1 is less than 2 and the second file is tried; after the second, the
    // milestone is completed because no onEnd will come.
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
      <Confetti />
      {stuck && (
        <div data-theme="dark" className={styles.stuck} role="alert">
          <p>{textsOf('common').appCouldNotLoad({ app: flavour.productName })}</p>
          <Button kind="filled" onClick={startAnew}>
            {textsOf('common').tryAgain}
          </Button>
        </div>
      )}
    </div>
  )
}
