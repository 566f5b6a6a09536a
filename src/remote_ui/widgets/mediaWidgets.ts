/*
 * Connects the views for images, videos, animations, galleries and vector pictures to the widget
 * names of layouts, with readers that turn raw arguments into props. Images and videos build on
 * one shared set of frame arguments and add their own source and fit. Images, videos and video
 * cards also pass `widget` a function that works on the raw arguments, so that a changed
 * `generation` starts the medium afresh. Video cards mix their id into that value as well, falling
 * back to the source of the clip.
 */
import { imageTransitions } from '@/gui_widgets/animated/ExamplePreview'
import { LottieView } from '@/gui_widgets/animated/LottieView'
import {
  child,
  color,
  event,
  integerOf,
  map,
  mediaFit,
  number,
  oneOf,
  type Read,
  text,
  textOf,
  texts,
  truth,
  widget,
} from '@/remote_ui/widgets/arguments'
import { extent } from '@/remote_ui/widgets/coreWidgetLibrary'
import type { Arguments, WidgetLibrary } from '@/remote_ui/widgets/types'
import { Gallery, GroupedVideoCard, Image, Svg, Video } from '@/remote_ui/widgets/views/media'

/**
 * Spread into both AppImage and AppVideo, so an argument added here must be understood by both
 * views. Width and height use `extent` and so accept "infinity" as well as a number, while
 * AppLottie and AppSvg read theirs with plain `number()`. The spread comes first in both widgets,
 * which means that an entry of the same name further down would replace the shared one.
 */
const frame = {
  layoutSize: truth(false),
  width: extent,
  height: extent,
  radius: number(0),
  tint: color(),
  mask: truth(false),
  child,
} as const

/** A card without a name of its own goes by its clip. */
const cardId: Read<string> = (args) => textOf(args.id) ?? textOf(args.src) ?? ''

/** A new generation gives a medium a fresh state. */
const byGeneration = (args: Arguments) => integerOf(args.generation)

/**
 * The optional third argument of `widget` computes a value from the raw arguments, before any
 * reader has filled in defaults. For images and videos it is the bare generation, which may be
 * undefined. A video card joins generation and id: generation 2 with the source "a.mp4" and no id
 * gives "2_a.mp4", and with the id "left" but no generation it gives "0_left". So a card also
 * starts afresh when its id changes, or its source if it has no id. `cardId` looks up `id` and
 * `src` itself and ignores the name it is passed; the 'id' there only satisfies the reader's
 * signature.
 */
export const mediaWidgets: WidgetLibrary = {
  AppImage: widget(
    Image,
    {
      ...frame,
      src: text(''),
      // The word "unset" leaves the image without any fit, which differs from omitting the
      // argument: a missing `fit` still goes through `mediaFit()` and gets whatever that reader
      // makes of it. The check has to come first, since `mediaFit()` would otherwise receive the
      // word as if it named a fit. `mediaFit()` returns a reader, hence the second pair of
      // brackets that hands on the same arguments and name. AppVideo uses that reader directly and
      // gives "unset" no special treatment.
      fit: (args, name) => (args[name] === 'unset' ? undefined : mediaFit()(args, name)),
      natural: truth(false),
    },
    byGeneration,
  ),
  AppVideo: widget(
    Video,
    {
      ...frame,
      src: text(''),
      fit: mediaFit(),
      muted: truth(),
      looping: truth(),
      showPlayButton: truth(),
      autoPlay: truth(),
      poster: text(),
      id: text(),
    },
    byGeneration,
  ),
  AppVideoCard: widget(
    GroupedVideoCard,
    {
      src: text(''),
      id: cardId,
      group: text('default'),
      onTap: event,
      radius: number(0),
      buttonSize: number(24),
      buttonInset: number(8),
      iconSize: number(20),
      buttonColor: color(),
      iconColor: color(),
    },
    (args) => `${byGeneration(args) ?? 0}_${cardId(args, 'id')}`,
  ),
  AppLottie: widget(LottieView, {
    src: text(''),
    width: number(),
    height: number(),
    fit: oneOf(['contain', 'cover', 'fill'], 'contain'),
    repeat: truth(true),
  }),
  AppGallery: widget(Gallery, {
    srcs: texts,
    transition: oneOf(imageTransitions, 'slide'),
    radius: number(),
    aspectRatio: number(1.93),
  }),
  AppSvg: widget(Svg, {
    icon: map({ path: text(''), package: text(''), label: text() }),
    color: color(),
    width: number(),
    height: number(),
    fit: mediaFit('contain'),
    semantics: text('label'),
    label: text(),
  }),
}
