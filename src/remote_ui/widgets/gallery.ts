/** One widget on a page of its own: what a layout writes to place it. */
export interface WidgetSample {
  /**
   * The widget that the sample is about, which need not be the outermost one in `text`: the sample
   * for Expanded starts with a Row, and the one for AppPositioned with a Stack, because those
   * widgets need a parent to show their effect. The name therefore can't be read off the text. It
   * is a plain string with no tie to the keys of the widget libraries, so the compiler won't
   * notice when a widget is renamed there and not here. `layoutOf` uses only the text, and the
   * name never enters the layout. Names in the list below are unique, and a new sample should keep
   * them so.
   */
  name: string
  /** The value of the layout's entry widget. */
  text: string
  /** Widgets that fill their room get this much, in pixels. */
  height?: number
  /** Its own colours are made for dark pages. */
  dark?: boolean
}

/** The whole layout around a sample. */
export const layoutOf = (text: string): string =>
  `import core.widgets\nimport core.material\nimport app\nwidget root = ${text}`

/**
 * Folder of the pictures, the clip and the Lottie file that the samples show. It carries no quotes
 * and no closing slash, so each use has to add both: the AppLottie sample writes
 * `"${samples}/ring.json"`, which reaches the layout as the quoted path
 * "packages/remote_ui/assets/samples/ring.json". The AppSvg sample doesn't build on it, since its
 * icons are given as a map with a path and, for one of them, a package.
 */
const samples = 'packages/remote_ui/assets/samples'
/**
 * Names are matched by position, so both lists must keep the same order: swapping two entries in
 * one of them would show the wrong picture without any error, and a constant with no entry on the
 * right would put the word undefined into the layout. Each value already includes its double
 * quotes, so `src: ${dunes}` becomes `src: "packages/remote_ui/assets/samples/dunes.jpg"`, and
 * quotes around the placeholder would break the string. `pictures` joins four of these into a list
 * literal that works both as an argument and after `in` in a loop; `grey` is left out there and
 * serves mainly as the "before" picture of comparisons.
 */
const [dusk, grey, forest, dunes, frost] = ['dusk', 'grey', 'forest', 'dunes', 'frost'].map(
  (name) => `"${samples}/${name}.jpg"`,
)
/**
 * Quoted like the pictures, so it also goes into a sample without further quotes. Several samples
 * share this one clip, and the AppVideoCard sample even places it twice side by side. Its two
 * cards therefore carry the ids "left" and "right": a card without an id goes by its source, and
 * both would end up with the same one. The `dark` constant below exists for the shorthand property
 * in the list, where a bare `dark` sets the flag and leaving it out keeps it undefined.
 */
const clip = `"${samples}/videos/hills.mp4"`
const pictures = `[${[dusk, forest, dunes, frost].join(', ')}]`
const dark = true

/** Every widget that layouts can place, with arguments that show what it does. */
export const widgetSamples: readonly WidgetSample[] = [
  {
    name: 'Row',
    text: `Row(gap: 12, main: "spaceBetween", children: [AppIcon(name: "house"), AppIcon(name: "images"), AppIcon(name: "user")])`,
  },
  { name: 'Column', text: `Column(gap: 4, children: [Text(text: "First", weight: 700), Text(text: "Second")])` },
  {
    name: 'Stack',
    height: 140,
    text: `Stack(expand: true, children: [AppImage(src: ${dunes}, radius: 16), Center(child: Text(text: "On top", size: 22, weight: 700, color: 0xFFFFFFFF))])`,
  },
  {
    name: 'Expanded',
    text: `Row(gap: 8, children: [Expanded(flex: 2, child: AppButton(label: "Two shares", onTap: event "two")), Expanded(child: AppButton(label: "One", variant: "outlined", onTap: event "one"))])`,
  },
  {
    name: 'Padding',
    text: `DecoratedBox(color: "$surfaceContainerLow", child: Padding(padding: [24.0, 12.0], child: Text(text: "24 beside, 12 above")))`,
  },
  { name: 'Center', height: 80, text: `Center(child: Text(text: "In the middle"))` },
  { name: 'Align', height: 100, text: `Align(alignment: { x: 1.0, y: 1.0 }, child: Text(text: "Lower right"))` },
  {
    name: 'SizedBox',
    text: `SizedBox(width: 160, aspect: 1.6, child: DecoratedBox(color: "$primary", radius: 12))`,
  },
  {
    name: 'DecoratedBox',
    text: `DecoratedBox(gradient: { type: "linear", begin: { x: -1.0, y: -1.0 }, end: { x: 1.0, y: 1.0 }, colors: [0xFF2E8BFF, 0xFF14C6B4] }, radius: 20, shadow: { color: 0x5514C6B4, dy: 10, blur: 24 }, padding: [20.0], child: Text(text: "Gradient, corners and shadow", weight: 600, color: 0xFFFFFFFF))`,
  },
  { name: 'Opacity', text: `Opacity(opacity: 0.4, child: Text(text: "Hardly there", size: 20))` },
  {
    name: 'Clip',
    height: 120,
    text: `Center(child: Clip(radius: 60, child: SizedBox(width: 120, height: 120, child: AppImage(src: ${forest}))))`,
  },
  { name: 'SafeArea', text: `SafeArea(child: Text(text: "Clear of notches and system bars"))` },
  { name: 'Text', text: `Text(text: "The same as AppText", style: "titleLarge")` },
  {
    name: 'Card',
    text: `Card(padding: [16.0], onTap: event "card", child: Text(text: "A surface of the app"))`,
  },
  { name: 'Divider', text: `Column(gap: 8, children: [Text(text: "Above"), Divider(), Text(text: "Below")])` },
  { name: 'Spinner', text: `Center(child: Spinner(size: 32))` },
  {
    name: 'AppText',
    text: `Column(gap: 8, children: [AppText(text: "Headline", style: "headlineMedium"), AppText(text: "A long text that keeps to one line and then ends in an ellipsis", maxLines: 1), SizedBox(width: 180, child: AppText(text: "Shrinks until it fits", fit: "fit", size: 32))])`,
  },
  {
    name: 'AppCountText',
    text: `AppCountText(text: "Over 300 styles", steps: 30, delayMs: 400, stepMs: 40, size: 28, weight: 700)`,
  },
  {
    name: 'AppRichText',
    text: `AppRichText(size: 18, spans: [{ text: "Marks restyle a " }, { text: "word", weight: 800, color: "$primary" }, { text: " or become an icon *", underline: true }], marks: [{ token: "*", iconName: "sparkles", size: 20, color: 0xFFFFB800 }])`,
  },
  {
    name: 'AppCountdown',
    text: `AppCountdown(target: "2099-01-01T00:00:00Z", format: "dhms", labels: { days: "d", hours: "h", minutes: "m", seconds: "s" }, separator: " ", size: 22, weight: 600)`,
  },
  { name: 'GradientText', text: `GradientText(text: "Painted letters", size: 34, weight: 800)` },
  {
    name: 'AppSurface',
    height: 60,
    text: `AppSurface(color: "$surfaceContainerHighest", child: Center(child: Text(text: "A surface")))`,
  },
  { name: 'AppPill', dark, text: `Center(child: AppPill(child: Text(text: "New", color: 0xFFFFFFFF)))` },
  {
    name: 'AppRadialGlow',
    dark,
    height: 160,
    text: `AppRadialGlow(gradient: { type: "radial", radius: 0.9, colors: [0x99B06EFF, 0x00B06EFF] }, radiusX: 2, radiusY: 1)`,
  },
  { name: 'AppBlur', height: 160, text: `AppBlur(width: 160, height: 160, sigma: 30, color: 0xFF14C6B4)` },
  {
    name: 'AppPositioned',
    height: 120,
    text: `Stack(expand: true, children: [AppImage(src: ${frost}, radius: 16), AppPositioned(right: 12, bottom: 12, child: AppPill(background: 0x99000000, child: Text(text: "12 from the corner", color: 0xFFFFFFFF)))])`,
  },
  {
    name: 'AppButton',
    text: `Column(gap: 10, children: [AppButton(label: "Raised", icon: "sparkles", onTap: event "tap", expanded: true), AppButton(label: "Outlined", variant: "outlined", borderColor: "$primary", radius: 22, onTap: event "tap"), AppButton(label: "Text", variant: "text", onTap: event "tap"), AppButton(label: "Without an event")])`,
  },
  {
    name: 'AppGradientButton',
    dark,
    text: `Padding(padding: [16.0, 28.0], child: AppGradientButton(label: "Create yours", pulse: true, onTap: event "tap"))`,
  },
  {
    name: 'AppSelectRow',
    dark,
    text: `AppSelectRow(onTap: event "tap", borderColor: 0x33FFFFFF, child: Text(text: "A card to press", color: 0xFFFFFFFF))`,
  },
  {
    name: 'AppSelectList',
    dark,
    text: `AppSelectList(items: [{ emoji: "📸", label: "Portraits" }, { emoji: "🎬", label: "Videos" }, { emoji: "✨", label: "Both" }], onSelect: event "select")`,
  },
  { name: 'AppStarRating', text: `Center(child: AppStarRating(value: 3, size: 40, spacing: 8, onRate: event "rate"))` },
  { name: 'AppCheckbox', text: `AppCheckbox(label: "Tell me when it is ready", onChanged: event "changed")` },
  { name: 'AppImage', height: 220, text: `AppImage(src: ${dusk}, radius: 20, mask: true)` },
  { name: 'AppVideo', height: 260, text: `AppVideo(src: ${clip}, radius: 20)` },
  {
    name: 'AppVideoCard',
    height: 200,
    text: `Row(gap: 10, cross: "stretch", children: [Expanded(child: AppVideoCard(src: ${clip}, id: "left", radius: 16)), Expanded(child: AppVideoCard(src: ${clip}, id: "right", radius: 16))])`,
  },
  {
    name: 'AppLottie',
    height: 160,
    text: `Center(child: AppLottie(src: "${samples}/ring.json", width: 140, height: 140))`,
  },
  {
    name: 'AppGallery',
    text: `Column(gap: 10, children: [AppGallery(srcs: [${grey}, ${dusk}], transition: "slide", radius: 16), AppGallery(srcs: [${dunes}, ${frost}], transition: "slideFancy", radius: 16), AppGallery(srcs: ${pictures}, transition: "slideAndFlash", radius: 16)])`,
  },
  {
    name: 'AppSvg',
    text: `Row(gap: 16, children: [AppSvg(icon: { path: "assets/icons/crown.svg", package: "remote_ui" }, color: 0xFFFFB800, width: 40, height: 40), AppSvg(icon: { path: "assets/icons/logoDark.svg" }, width: 160)])`,
    dark,
  },
  {
    name: 'AppIcon',
    text: `Row(gap: 14, wrap: true, children: [for name in ["sparkles", "shield-check", "smartphone", "lock", "unlock", "hand", "crown", "scan-search", "images", "image-search", "image-check", "check", "bell", "download-cloud", "hd", "wand-2", "video", "audio-lines", "crop", "layers", "x", "home", "users", "shopping-bag", "clock", "info-outline", "share", "monitor-play", "user-plus", "party-popper", "copy", "user", "zap", "unknown"]: AppIcon(name: name, size: 28)])`,
  },
  {
    name: 'AppTilt',
    height: 110,
    text: `Center(child: AppTilt(rotateDeg: -8, child: AppPill(background: 0xFF2E8BFF, child: Text(text: "Slightly turned", color: 0xFFFFFFFF))))`,
  },
  { name: 'AppDashedBox', text: `AppDashedBox(color: "$onPrimaryContainer", child: Text(text: "Drop a photo here"))` },
  {
    name: 'AppFitScroll',
    height: 120,
    text: `AppFitScroll(child: Column(gap: 8, children: [for line in ["Scrolls", "only", "when", "there", "is", "no", "room"]: Text(text: line, size: 20)]))`,
  },
  { name: 'AppPinned', text: `AppPinned(pinPrev: true, child: Text(text: "Stays still while its page slides in"))` },
  {
    name: 'AppCollapse',
    height: 100,
    text: `Column(children: [Text(text: "Above"), AppCollapse(child: DecoratedBox(color: "$primary", radius: 12)), Text(text: "Below")])`,
  },
  {
    name: 'AppSwap',
    height: 60,
    text: `AppSwap(from: Text(text: "Before", size: 24), to: Text(text: "After", size: 24, weight: 700, color: "$primary"), delayMs: 1200, durationMs: 600)`,
  },
  {
    name: 'AppPopIn',
    text: `Row(gap: 10, main: "center", children: [AppPopIn(child: AppIcon(name: "sparkles", size: 40)), AppPopIn(delayMs: 150, child: AppIcon(name: "crown", size: 40)), AppPopIn(delayMs: 300, child: AppIcon(name: "party-popper", size: 40))])`,
  },
  {
    name: 'AppReveal',
    text: `Row(gap: 18, main: "center", children: [for type in ["fade", "slideUp", "scale", "breathe", "growUp"]: AppReveal(type: type, child: DecoratedBox(color: "$primary", radius: 10, child: SizedBox(width: 44, height: 60)))])`,
  },
  { name: 'AppTapPulse', text: `AppTapPulse(periodMs: 2000, child: AppButton(label: "Tap me", onTap: event "tap"))` },
  {
    name: 'AppProgressRing',
    text: `Row(gap: 24, main: "center", children: [AppProgressRing(progress: 0.72, size: 84, stroke: 9, trackColor: 0x33888899), AppProgressRing(progress: 1, size: 84, color: 0xFF14C6B4, delayMs: 400, trackColor: 0x33888899)])`,
  },
  {
    name: 'AppFanStack',
    height: 260,
    text: `AppFanStack(gap: 10, poses: [{ dx: -40, dy: 60, rotate: -12 }, { dx: 0, dy: 0, rotate: 2 }, { dx: 40, dy: -60, rotate: 12 }], children: [for src in [${dusk}, ${forest}, ${dunes}]: AppImage(src: src, radius: 14)])`,
  },
  {
    name: 'AppPolyline',
    text: `Center(child: AppPolyline(width: 260, height: 80, points: [{ x: 4, y: 70 }, { x: 60, y: 30 }, { x: 110, y: 52 }, { x: 170, y: 14 }, { x: 256, y: 24 }], color: "$primary", durationMs: 1600))`,
  },
  { name: 'AppDots', dark, text: `AppDots(count: 5, active: 2)` },
  { name: 'AppHalo', dark, height: 220, text: `AppHalo(opacity0: 0.4, opacity1: 1, durationMs: 2000)` },
  {
    name: 'AppKenBurns',
    height: 240,
    text: `AppKenBurns(src: ${frost}, durationMs: 5000, maxScale: 1.25, radius: 20, mask: true)`,
  },
  {
    name: 'AppParticles',
    dark,
    height: 200,
    text: `Stack(expand: true, children: [AppParticles(count: 14), AppParticles(size: 12, positions: [{ x: 0.2 }, { x: 0.5, delay: 2000 }, { x: 0.8, delay: 4500, size: 20 }])])`,
  },
  {
    name: 'AppSlideshow',
    height: 420,
    text: `Column(gap: 12, children: [Expanded(child: AppSlideshow(srcs: ${pictures}, intervalMs: 1600)), AppSlideshow(srcs: ${pictures}, mode: "marquee", itemWidth: 110, itemHeight: 150, durationMs: 12000)])`,
  },
  {
    name: 'AppCellGrid',
    text: `Center(child: AppCellGrid(columns: 12, seed: 7, cycleMs: 1200, revealWindowMs: 1500, shimmerDelayMs: 1500, cells: [for row in [0, 1, 2, 3, 4]: 0xFF2E8BFF, for row in [0, 1, 2, 3, 4]: 0xFF14C6B4, 0x00000000, for row in [0, 1, 2, 3, 4, 5, 6]: 0xFFB06EFF, for row in [0, 1, 2, 3, 4, 5]: 0xFFFFB800, for row in [0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11]: 0xFFFF6FD8]))`,
  },
  {
    name: 'AppCoverflow',
    dark,
    height: 400,
    text: `AppCoverflow(height: 380, cardAspect: 0.62, dots: true, beforeLabel: "Before", afterLabel: "After", items: [{ image: ${dusk}, title: "Dusk", sub: "Warm and low", tag: "New" }, { image: ${forest}, title: "Forest", sub: "Green all over" }, { before: ${grey}, after: ${dusk}, title: "Compared", sub: "It sweeps by itself" }, { image: ${frost}, title: "Frost", sub: "Cold morning" }, { image: ${dunes}, video: ${clip}, title: "A clip", sub: "Plays in the middle" }])`,
  },
  {
    name: 'AppFeatureReel',
    dark,
    height: 620,
    text: `AppFeatureReel(videoHeight: 460, textBottom: 60, dotsBottom: 24, items: [{ video: ${clip}, badge: "Video", title: "Let it move", body: "A photo becomes a short clip." }, { video: ${forest}, badge: "Photo", title: "New light", body: "The same place at another hour." }, { video: ${dunes}, badge: "Style", title: "Other colours", body: "Pick one, the rest follows." }])`,
  },
  {
    name: 'AppMultiSelect',
    dark,
    height: 380,
    text: `AppMultiSelect(initialSelected: [1], onContinue: event "continue", onSelection: event "selection", items: [{ thumb: ${dusk}, caption: "Evening", title: "Warm colours" }, { thumb: ${forest}, caption: "Outside", title: "Green places" }, { thumb: ${frost}, caption: "Winter", title: "Cold mornings" }])`,
  },
  {
    name: 'AppPreparing',
    dark,
    text: `AppPreparing(popCheck: true, smoothBar: true, onDone: event "done", steps: [{ label: "Looking at your photo", sub: "One face found" }, { label: "Choosing styles", sub: "24 fit you" }, { label: "Mixing colours", sub: "Nearly there" }])`,
  },
  {
    name: 'AppBeforeAfter',
    dark,
    height: 420,
    text: `AppBeforeAfter(radius: 20, dots: true, mask: true, beforeLabel: "Before", afterLabel: "After", items: [{ before: ${grey}, after: ${dusk}, tag: "LIGHT", title: "From grey to gold" }, { before: ${dunes}, after: ${frost}, tag: "SEASON", title: "From dunes to frost" }])`,
  },
  {
    name: 'AppEraseReveal',
    dark,
    height: 400,
    text: `AppEraseReveal(before: ${grey}, after: ${dusk}, radius: 20, caption: "Rub the grey away", activeCaption: "Go on", doneCaption: "There it is", doneBadge: "Uncovered", doneAfter: 25, onStart: event "start", onDone: event "done")`,
  },
  {
    name: 'AppCarousel',
    text: `AppCarousel(height: 200, radius: 20, autoPlayMs: 2200, dots: {}, pageActions: [event "first", event "second", event "third"], children: [AppImage(src: ${dusk}), AppImage(src: ${forest}), AppImage(src: ${dunes})])`,
  },
  {
    name: 'AppIgnorePointer',
    text: `AppIgnorePointer(child: AppButton(label: "Takes no taps", onTap: event "never"))`,
  },
  {
    name: 'AppTap',
    text: `AppTap(label: "Open", ink: true, radius: 12, onTap: event "tap", child: Padding(padding: [16.0], child: Text(text: "Anything can be tapped")))`,
  },
  { name: 'AppMultiTap', text: `AppMultiTap(onComplete: event "switched", child: Text(text: "Five quick taps"))` },
  {
    name: 'AppScreenBox',
    text: `AppScreenBox(widthFactor: 0.5, height: 40, child: DecoratedBox(color: "$primary", radius: 8))`,
  },
  {
    name: 'AppList',
    height: 140,
    text: `AppList(scrollDirection: "horizontal", children: [for src in ${pictures}: Padding(padding: [0.0, 0.0, 10.0, 0.0], child: SizedBox(width: 110, height: 140, child: AppImage(src: src, radius: 14)))])`,
  },
  {
    name: 'AppSeparatedList',
    height: 150,
    text: `AppSeparatedList(separator: Divider(), children: [for line in ["One", "Two", "Three", "Four", "Five", "Six"]: Padding(padding: [4.0, 10.0], child: Text(text: line))])`,
  },
  {
    name: 'AppGrid',
    text: `Column(gap: 16, children: [AppGrid(columns: 4, spacing: 8, shrinkWrap: true, children: [for src in ${pictures}: AppImage(src: src, radius: 10)]), AppGrid(columns: 2, spacing: 8, masonry: true, shrinkWrap: true, children: [for h in [60, 110, 90, 40]: SizedBox(height: h, child: DecoratedBox(color: "$surfaceContainerHighest", radius: 10))])])`,
  },
  {
    name: 'AppScrollView',
    height: 120,
    text: `AppScrollView(padding: [12.0], child: Text(text: "A view of one long child. It scrolls up and down inside the room that it is given, and leaves the page around it where it is. A view of one long child. It scrolls up and down inside the room that it is given, and leaves the page around it where it is.", size: 18))`,
  },
  {
    name: 'AppScrollTarget',
    text: `AppScrollTarget(id: "here", child: Text(text: "An event of the page can bring this into view"))`,
  },
  {
    name: 'AppLerpPadding',
    text: `AppLerpPadding(min: 16, max: 200, fromWidth: 390, toWidth: 1280, child: DecoratedBox(color: "$surfaceContainerLow", padding: [12.0], child: Text(text: "Margins grow with the screen")))`,
  },
  {
    name: 'AppSlot',
    height: 60,
    text: `AppSlot(name: "sample", args: { text: "Native interface of the page", count: 3 })`,
  },
  { name: 'AppContentFooter', text: `AppContentFooter(topPadding: 24)` },
]
