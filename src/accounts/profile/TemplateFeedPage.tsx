/*
 * Shows templates as a vertical feed, one to a screen, that is moved by scrolling, keys or
 * buttons. The scroll position leads: keys and buttons only scroll, and the scroll handler sets
 * the index and tells the caller. Just the current template and its neighbours are mounted, and
 * each reads its document unless the seed has it. Likes and saves go through KeepButton, which
 * shows the wish at once and then follows the live document again. The feed is built by
 * buildTemplateFeed from loose route arguments, which it fills with defaults.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useLiveDocument } from '@/accounts/profile/live'
import { Author } from '@/accounts/profile/TemplateCard'
import styles from '@/accounts/profile/TemplateFeedPage.module.css'
import {
  fetchTemplateDocument,
  keepTemplate,
  shortCount,
  startTemplate,
  type TemplateDocument,
  templateLists,
} from '@/accounts/profile/templates'
import { platform } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { navigator } from '@/app/routing/navigator'
import type { RouteArguments } from '@/app/routing/pages'
import { currentUser } from '@/app/session'
import { scrollBehavior } from '@/gui_widgets/animated/clock'
import { Button } from '@/gui_widgets/controls/Button'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

interface TemplateFeedPageProps {
  templateIds: readonly string[]
  initialIndex: number
  /** Where the feed was opened, for statistics. */
  source: string
  /** Templates that are read already. */
  seed: readonly TemplateDocument[]
  /** Called when another template comes to the middle. */
  onIndexChanged: (index: number) => void
}

/** Templates one above the other, each as large as the screen. */
function TemplateFeedPage({ templateIds, initialIndex, source, seed, onIndexChanged }: TemplateFeedPageProps) {
  const texts = useTexts('common')
  const feed = useRef<HTMLDivElement>(null)
  // Follows the scrolling. It decides which places are mounted, which one is not inert and which
  // step buttons are enabled.
  const [index, setIndex] = useState(initialIndex)
  // An index outside the list finds no child and does nothing, so the key handler needs no check
  // at either end.
  const show = (next: number) => feed.current?.children[next]?.scrollIntoView({ behavior: scrollBehavior() })

  // Runs before the first paint, so the feed does not flash its first template. Index 3 in a feed
  // 800 high starts at 2400. The focus lets the arrow keys work without a click first;
  // preventScroll keeps focusing from moving the feed.
  useLayoutEffect(() => {
    const { current } = feed
    current!.scrollTop = initialIndex * current!.clientHeight
    current!.focus({ preventScroll: true })
  }, [initialIndex])

  const onScroll = ({ currentTarget: { scrollTop, clientHeight } }: React.UIEvent) => {
    // The nearest place wins: 1300 of 800 is 1.625 and rounds to 2. Scroll events come in great
    // number, so nothing happens while the place is the same or names no template, and the caller
    // hears of a place once as it changes.
    const next = Math.round(scrollTop / clientHeight)
    if (next === index || !templateIds[next]) return
    setIndex(next)
    onIndexChanged(next)
  }
  const onKeyDown = (event: React.KeyboardEvent) => {
    const step = { ArrowDown: 1, PageDown: 1, ArrowUp: -1, PageUp: -1 }[event.key]
    if (!step) return
    // Stops the browser's own scrolling for these keys, which would compete with the step to the
    // next template. Other keys have returned already.
    event.preventDefault()
    show(index + step)
  }
  // Every id keeps its section, even when it is empty: the sections give the feed its height, and
  // positions are computed from it. At index 5 the contents of 4, 5 and 6 are mounted, so the next
  // template is loading before it is reached.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys scroll, like the feed itself
    <div data-theme="dark" className={styles.page} onKeyDown={onKeyDown}>
      <div ref={feed} className={styles.feed} tabIndex={-1} onScroll={onScroll}>
        {templateIds.map((id, place) => (
          <section key={id} className={styles.place} inert={place !== index}>
            {Math.abs(place - index) <= 1 && (
              <Template id={id} seed={seed.find((one) => one.id === id)} source={source} current={place === index} />
            )}
          </section>
        ))}
      </div>
      <IconButton
        icon="back_arrow"
        directional
        surface="glass"
        label={texts.back}
        className={styles.back}
        onClick={() => void navigator().leave()}
      />
      <div className={styles.steps}>
        <IconButton icon="up" surface="glass" disabled={index === 0} onClick={() => show(index - 1)} />
        <IconButton
          icon="down_arrow"
          surface="glass"
          label={texts.next}
          disabled={index === templateIds.length - 1}
          onClick={() => show(index + 1)}
        />
      </div>
    </div>
  )
}

interface TemplateProps {
  id: string
  seed: TemplateDocument | undefined
  source: string
  current: boolean
}

function Template({ id, seed, source, current }: TemplateProps) {
  const texts = useTexts('common')
  // A template may be gone although a list still names it.
  const read = useLoaded(async () => seed ?? (await fetchTemplateDocument(id).catch(() => null)), [id])
  // Three states follow from this: undefined while reading, which draws nothing; null for a
  // template that could not be read, which shows the empty state; and the document.
  const template = seed ?? read
  useEffect(() => {
    // Neighbours are mounted ahead of time, so a view is logged only for the template in the
    // middle. Coming back to one logs it again.
    if (current) logAnalyticsEvent('tpl_feed_view', { source, tid: id })
  }, [current, source, id])
  if (template === undefined) return null
  if (template === null) return <EmptyState icon="brokenImage" title={texts.nothingHereYet} />
  // The preview is preferred, with the thumbnail as its poster. Without a preview the thumbnail
  // stands in and gets the drifting style while it is current.
  const { name, description, previewR2Url, thumbnailR2Url = '', authorUserId, totalDurationSec } = template
  return (
    <>
      <div className={`${styles.example} ${current && !previewR2Url ? styles.drifting : ''}`}>
        <MediaImage
          src={previewR2Url ?? thumbnailR2Url}
          poster={thumbnailR2Url}
          fit="cover"
          width="100%"
          height="100%"
          looping
        />
      </div>
      <div className={styles.text}>
        <h2 className="textStyle03">{name}</h2>
        {authorUserId && <Author uid={authorUserId} />}
        {description && <p>{description}</p>}
        {totalDurationSec !== undefined && <p>{texts.secondsUnitShort({ seconds: Math.round(totalDurationSec) })}</p>}
        <Button kind="next" size="large" wide onClick={() => void startTemplate(template)}>
          {texts.tryNow}
        </Button>
      </div>
      <div className={styles.actions}>
        <LikeButton template={template} />
        <KeepButton list="saved" template={template} />
      </div>
    </>
  )
}

function LikeButton({ template }: { template: TemplateDocument }) {
  // Has no meaning as a number of likes. Raising it after a change makes useLoaded count again, as
  // the template's id alone would stay the same.
  const [changes, setChanges] = useState(0)
  const likes = useLoaded(() => platform().cloud.documents.count(`templates/${template.id}/likes`), [template.id], {
    again: changes,
  })
  // While the count is unknown a blank stands there rather than a 0, which would look like an
  // answer.
  return (
    <span className={styles.like}>
      <KeepButton list="liked" template={template} onKept={() => setChanges((count) => count + 1)} />
      {likes === undefined ? ' ' : shortCount(likes)}
    </span>
  )
}

interface KeepButtonProps {
  list: 'liked' | 'saved'
  template: TemplateDocument
  onKept?: () => void
}

/** Shows whether the template is in one of the person's lists, and changes that. */
function KeepButton({ list, template, onKept }: KeepButtonProps) {
  const texts = useTexts('common')
  const uid = useValue(currentUser())?.uid
  // Without a user there is no path to watch, and the button below is disabled.
  const path = uid ? `users/${uid}/${templateLists[list].collection}/${template.id}` : null
  // The existence of the document is the whole answer, so its id is enough. Still loading and not
  // there both count as not kept.
  const isKept = useLiveDocument(path, ({ id }) => id) != null
  // Shown at once; what the backend says counts again as soon as it has answered.
  const [asked, setAsked] = useState<boolean | null>(null)
  // The person's wish goes before the backend's state while a change is under way, so the icon
  // answers the tap at once.
  const shown = asked ?? isKept
  const toggle = async () => {
    // "shown" keeps its value from the render of the tap, so both lines mean the same new state.
    // The button is disabled until "asked" is null again, which keeps a second tap from
    // overlapping the first.
    setAsked(!shown)
    // The icon has changed already, so the busy indicator is held back for 5000 milliseconds and a
    // quick write shows none.
    await runWithBusyIndicator(() => keepTemplate(list, template, !shown), { showAfter: 5000 })
    setAsked(null)
    // Called after the write has been awaited, so that the likes are counted with the change in
    // them.
    onKept?.()
  }
  return (
    <IconButton
      icon={list === 'liked' ? 'heart' : 'bookmark'}
      surface="glass"
      size={48}
      label={list === 'liked' ? texts.like : texts.save}
      active={shown}
      disabled={!uid || asked !== null}
      onClick={toggle}
    />
  )
}

/** Without a list of its own the feed shows what it was given to begin with. */
export function buildTemplateFeed(args: RouteArguments) {
  // The cast checks nothing: the arguments come from a route and may lack any of these, hence a
  // default for each.
  const { seed = [], source = '', initialIndex = 0, onIndexChanged = () => {} } = args as Partial<TemplateFeedPageProps>
  const { templateIds = seed.map(({ id }) => id) } = args as Partial<TemplateFeedPageProps>
  // An empty list or a start outside of it gives no page at all, so TemplateFeedPage can rely on a
  // template at its initial index.
  if (!templateIds[initialIndex]) return null
  return <TemplateFeedPage {...{ templateIds, initialIndex, source, seed, onIndexChanged }} />
}
