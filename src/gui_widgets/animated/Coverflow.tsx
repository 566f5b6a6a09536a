/*
 * Shows cards in a ring that moves on by itself and can be turned by touch, click, arrow key or
 * dot. The wheel holds the position and calls back to draw, which works out how each card stands
 * and writes that straight to its element's style, so the movement needs no render of its own.
 * Choosing a card or touching the ring also restarts the ticks that advance it. Each card holds
 * either a picture, with a video if there is one, or a before and after pair that sweeps by
 * itself.
 */
import { useRef } from 'react'
import { AppBeforeAfter } from '@/gui_widgets/animated/AppBeforeAfter'
import styles from '@/gui_widgets/animated/Coverflow.module.css'
import { useTicks } from '@/gui_widgets/animated/clock'
import { lerp, standard } from '@/gui_widgets/animated/curves'
import { PageDots } from '@/gui_widgets/animated/PageDots'
import { useWheel, wheelOffset } from '@/gui_widgets/animated/wheel'
import { rem } from '@/gui_widgets/theme/textStyles'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { clamp } from '@/platform/numbers'

export interface CoverflowItem {
  image: string
  title: string
  sub: string
  tag: string
  video: string
  before: string
  after: string
}

interface CoverflowShape {
  /**
   * The side values hold one place from the middle and the far values from two places on; between
   * them the look is interpolated.
   */
  sideScale: number
  sideRotationDeg: number
  sideOpacity: number
  /** The way from card to card, as a share of a card's width. */
  overlap: number
  farScale: number
  farOpacity: number
}

export interface CoverflowProps extends CoverflowShape {
  items: readonly CoverflowItem[]
  height: number
  intervalMs: number
  initialIndex: number
  cardHeightFactor: number
  /**
   * Width divided by height: a height of 400, a cardHeightFactor of 0.9 and an aspect of 0.75 make
   * a card 360 high and 270 wide.
   */
  cardAspect: number
  radius: number
  /** Turns the cards in depth instead of tilting them. */
  rotateY: boolean
  /**
   * Blurs cards more than one and a half places away; 0 turns the blur off.
   */
  farBlurSigma: number
  transitionMs: number
  maskColor: string
  /**
   * A share from 0 to 1 of the card's height, above which the mask stays transparent.
   */
  maskStart: number
  titleSize: number
  subColor: string
  tagBackground: string
  tagBorder: string
  dots: boolean
  dotColor: string
  dotColor0: string
  dotColor1: string
  beforeLabel: string
  afterLabel: string
  /**
   * Time of one sweep there and back on a card that compares two pictures.
   */
  sweepMs: number
}

/** How a card stands that is `offset` places from the middle in a ring of `count`. The shift is in card widths. */
export function coverflowCard(offset: number, count: number, shape: CoverflowShape) {
  const away = Math.abs(offset)
  const side = offset < 0 ? -1 : 1
  // Places over which a card beyond the second one fades out, reaching nothing half a ring away,
  // where it changes sides. In a ring of 5 this is 0.5, so at offset 2.25 half of farOpacity is
  // left and at 2.5 none.
  const rest = count / 2 - 2
  const opacity =
    away <= 1
      ? lerp(1, shape.sideOpacity, away)
      : away <= 2
        ? lerp(shape.sideOpacity, shape.farOpacity, away - 1)
        : rest <= 0
          ? 0
          : shape.farOpacity * (1 - clamp((away - 2) / rest))
  // The turn stops growing at two places, the shift at half the ring. With an overlap of 0.6 and a
  // rotation of 20, offset -1.5 gives a shift of -0.9 card widths and a turn of -30 degrees.
  return {
    scale: away <= 1 ? lerp(1, shape.sideScale, away) : lerp(shape.sideScale, shape.farScale, clamp(away - 1)),
    turnDeg: side * Math.min(away, 2) * shape.sideRotationDeg,
    shift: side * Math.min(away, count / 2) * shape.overlap,
    opacity: clamp(opacity),
    blurred: away > 1.5,
  }
}

/** A ring of cards: the middle one at full size, the others smaller, turned and faded behind it. */
export function CoverflowCarousel(props: CoverflowProps) {
  const { items, height, rotateY, farBlurSigma } = props
  const host = useRef<HTMLDivElement>(null)
  const cards = useRef<(HTMLDivElement | null)[]>([])
  const count = items.length
  const cardHeight = height * props.cardHeightFactor
  const cardWidth = cardHeight * props.cardAspect

  const wheel = useWheel(host, {
    count,
    initialIndex: props.initialIndex,
    durationMs: props.transitionMs,
    curve: standard,
    pitch: () => cardWidth,
    draw: (position) => {
      for (const [index, card] of cards.current.entries()) {
        // React sets the entry of a removed card to null, and the array does not shrink with the
        // items, so both cases are skipped.
        if (!card || index >= count) continue
        const offset = wheelOffset(index, position, count)
        const { scale, turnDeg, shift, opacity, blurred } = coverflowCard(offset, count, props)
        // The sign is flipped in depth so that, with a positive sideRotationDeg, cards on both
        // sides face the middle.
        const turn = rotateY ? `rotateY(${-turnDeg}deg)` : `rotate(${turnDeg}deg)`
        // The order matters: the shift comes before turn and scale, so it runs along the screen in
        // unscaled pixels, and perspective has to come first to act on the rest.
        card.style.transform = `${rotateY ? 'perspective(1300px) ' : ''}translateX(${shift * cardWidth}px) ${turn} scale(${scale})`
        card.style.opacity = `${opacity}`
        card.style.filter = blurred && farBlurSigma > 0 && opacity > 0 ? `blur(${farBlurSigma}px)` : ''
        // A card with opacity 0 would still take clicks; a hidden one does not.
        card.style.visibility = opacity > 0 ? '' : 'hidden'
        // Nearer cards lie on top. Doubling before rounding gives steps of half a place: in a ring
        // of 5, offsets 0, 0.5 and 1 get 10, 9 and 8.
        card.style.zIndex = `${count * 2 - Math.round(Math.abs(offset) * 2)}`
      }
    },
    // Wrapped in a function because restart is only declared below; naming it directly here would
    // throw during the render.
    onTouch: () => restart(),
  })
  const restart = useTicks(host, props.intervalMs, count > 1, () => wheel.advance(1))
  // Shared by clicks, arrow keys and dots, so that each of them restarts the ticks as well as
  // moving the wheel.
  const choose = (index: number) => {
    wheel.choose(index)
    restart()
  }

  return (
    <div className={styles.column}>
      <div ref={host} className={styles.ring} style={{ height }}>
        {items.map((item, index) => (
          // biome-ignore lint/a11y/useSemanticElements: a card may hold a video with its own controls
          <div
            key={index}
            ref={(card) => {
              // The slot must match the item's index, since draw works out the offset from it.
              cards.current[index] = card
            }}
            role="button"
            tabIndex={index === wheel.index ? 0 : -1}
            aria-label={item.title || undefined}
            className={styles.card}
            style={{ width: cardWidth, height: cardHeight, borderRadius: props.radius }}
            onClick={() => choose(index)}
            onKeyDown={(event) => {
              const by = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
              // From the first or last card this passes -1 or count, so wheel.choose has to take
              // indexes outside the list.
              if (by) choose(wheel.index + by)
            }}
          >
            <CoverflowCard item={item} index={index} {...props} />
          </div>
        ))}
      </div>
      {props.dots && (
        <div className={styles.dots}>
          <PageDots
            count={count}
            active={wheel.index}
            size={7}
            activeWidth={22}
            gap={7}
            color={props.dotColor}
            color0={props.dotColor0}
            color1={props.dotColor1}
            onChoose={choose}
          />
        </div>
      )}
    </div>
  )
}

function CoverflowCard({ item, index, ...props }: CoverflowProps & { item: CoverflowItem; index: number }) {
  // Both pictures are needed to compare; with one missing, the card falls back to its image.
  const compares = item.before !== '' && item.after !== ''
  // The delay of 700 ms per index sets the sweeps out of step: with a sweepMs of 5000, card 3
  // starts 2100 ms into its sweep and card 8, after wrapping, at 600 ms. The pair is not
  // interactive, which leaves dragging to the ring.
  return (
    <div className={styles.content}>
      {compares ? (
        <AppBeforeAfter
          before={item.before}
          after={item.after}
          interactive={false}
          durationMs={props.sweepMs}
          delayMs={index * 700}
        />
      ) : (
        <>
          <MediaImage src={item.image} fit="cover" />
          {item.video && <MediaImage src={item.video} fit="cover" />}
        </>
      )}
      <span
        className={styles.mask}
        style={{ background: `linear-gradient(transparent ${props.maskStart * 100}%, ${props.maskColor})` }}
      />
      {compares && props.beforeLabel && <span className={`${styles.label} ${styles.before}`}>{props.beforeLabel}</span>}
      {compares && props.afterLabel && (
        <span
          className={`${styles.label} ${styles.after}`}
          style={{ background: `linear-gradient(to right, ${props.dotColor0}, ${props.dotColor1})` }}
        >
          {props.afterLabel}
        </span>
      )}
      {item.tag && (
        <span className={styles.tag} style={{ background: props.tagBackground, borderColor: props.tagBorder }}>
          {item.tag}
        </span>
      )}
      {(item.title || item.sub) && (
        <span className={styles.texts}>
          <span className={styles.title} style={{ fontSize: rem(props.titleSize) }}>
            {item.title}
          </span>
          <span style={{ color: props.subColor }}>{item.sub}</span>
        </span>
      )}
    </div>
  )
}
