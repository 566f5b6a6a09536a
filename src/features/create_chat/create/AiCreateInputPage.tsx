/*
 * Gathers the create form, the styles and the examples into plain data and lets a
 * `RemoteSurfaceView` draw the page from it. The form lives in `useCreateForm`; the surface
 * reports taps through named actions, these change the form or local state, and the next render
 * sends fresh data down. The prompt box and the strip of recent pictures are React components
 * placed in slots of the surface. Creating runs the job with the current form and opens the result
 * page once there is a result.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { pushPage } from '@/app/routing/pages'
import { avatarContentMap, buildAvatarBrowseModel, loadingBrowseModel } from '@/catalogue/browseModel'
import { cardAction } from '@/catalogue/surface'
import { itemName, resolveItemTitle } from '@/content/itemTitle'
import { usePriceText } from '@/credits/prices'
import pageStyles from '@/features/create_chat/create/AiCreateInputPage.module.css'
import { AiCreatePromptBox } from '@/features/create_chat/create/AiCreatePromptBox'
import { useAiCreateCatalogues } from '@/features/create_chat/create/catalogues'
import { createOrder, runAiCreateJob } from '@/features/create_chat/create/createJob'
import { draftForm } from '@/features/create_chat/create/draft'
import { optionsFor } from '@/features/create_chat/create/options'
import { openAiCreateProjects } from '@/features/create_chat/create/projects'
import { RecentArtsStrip } from '@/features/create_chat/create/RecentArtsStrip'
import { useCreateForm } from '@/features/create_chat/create/useCreateForm'
import { scrollBehavior } from '@/gui_widgets/animated/clock'
import { TopLevelPageScaffold } from '@/gui_widgets/bars/scaffolds'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { kitIcon } from '@/gui_widgets/images/svgAsset'
import { isSecondTap } from '@/gui_widgets/secondTaps'
import { withAlpha } from '@/gui_widgets/theme/color'
import { useColorScheme } from '@/gui_widgets/theme/theme'
import { useTexts } from '@/l10n/useTexts'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'

/**
 * Styles fill a column from top to bottom before the next one starts. With 7 styles there are 3
 * columns of 3, 3 and 1, and index 4 sits in column 1, row 1.
 */
const stylesInColumn = 3

/** Where a picture or video begins: a prompt, how it is to look, and examples for both. */
export function AiCreateInputPage({ prompt = '', isVideo = false }: { prompt?: string; isVideo?: boolean }) {
  useEffect(() => logScreenView('imgen_view'), [])
  const texts = useTexts('aicreate')
  const common = useTexts('common')
  const { chooseStyle } = useTexts('homepage')
  const { styles, inspirations, loading } = useAiCreateCatalogues()
  // Worked out on the first render only, so later props do not overwrite what was typed. A given
  // prompt or `isVideo` wins over the draft: `isVideo` with no prompt starts an empty video form
  // with style 0, and with neither the draft is used.
  const [start] = useState(() => (prompt || isVideo ? { prompt, options: optionsFor(isVideo), style: 0 } : draftForm()))
  const { form, set, styleName, tryExample, surprise } = useCreateForm(start, styles)
  const [stylesOpen, setStylesOpen] = useState(false)
  // Depends on the options alone; prompt and style do not change the price.
  const credit = usePriceText(createOrder(form.options))
  const colors = useColorScheme()
  // Only the first entry of `inspirations` is shown for browsing, while `surprise` below draws on
  // the whole list. Memoising keeps the same model while somebody types.
  const model = useMemo(
    () => (loading ? loadingBrowseModel : buildAvatarBrowseModel(inspirations.slice(0, 1))),
    [loading, inspirations],
  )

  const { state, sections } = avatarContentMap(model)
  // Examples have no names: what they say tells them apart for people who do not see them.
  const titleOf = (card: { ref: string; title: string }) =>
    card.title || resolveItemTitle(model.refs.get(card.ref)!.item)
  // Sections and cards are copied to receive their titles, because the memoised `model` also
  // serves `cardAction` and must stay as it is. A card without a title needs its `ref` in
  // `model.refs`, or the lookup throws.
  const content = {
    state,
    sections: sections.map((section) => ({
      ...section,
      items: section.items.map((card) => ({ ...card, title: titleOf(card) })),
    })),
  }

  const create = async () => {
    // Comes before the first await, so a quick double tap does not start two jobs.
    if (isSecondTap()) return
    const result = await runAiCreateJob({ ...form, styleName })
    // Without a result the page stays open with its form intact. `form` is the one from the render
    // in which the tap happened, so edits made while the job ran do not reach the result page.
    if (result) void pushPage('page_result_imgen', { resultImagePath: result, form })
  }
  const promptHost = useRef<HTMLDivElement>(null)
  // "nearest" leaves the page still when the prompt is already in view; before the slot is mounted
  // the call does nothing.
  const showPrompt = () => promptHost.current?.scrollIntoView({ behavior: scrollBehavior(), block: 'nearest' })
  const tiles = styles.map((style, index) => ({
    index,
    row: index % stylesInColumn,
    src: style.filePath,
    title: itemName(style),
    selected: index === form.style,
  }))
  // Style 0 counts as no choice, so `styleChosen` is false for it although its tile is marked as
  // selected. While `styles` is still empty, `styleName` falls back to an empty text and there are
  // no columns.
  const page = {
    // The page's frame keeps the room of its bar free by itself.
    topInset: 0,
    title: common.aiCreate,
    subtitle: form.options.isVideo ? texts.justDescribeVideo : texts.justDescribeImage,
    inspiration: texts.inspiration,
    create: common.create,
    chooseStyle,
    canCreate: form.prompt.trim() !== '',
    credit,
    hasStyles: styles.length > 0,
    stylesOpen,
    styleChosen: form.style !== 0,
    styleName: tiles[form.style]?.title ?? '',
    styleColumns: Array.from({ length: Math.ceil(tiles.length / stylesInColumn) }, (_, index) => ({
      index,
      items: tiles.slice(index * stylesInColumn, (index + 1) * stylesInColumn),
    })),
    icons: Object.fromEntries(['bulb', 'apply', 'lightning', 'up', 'done'].map((name) => [name, kitIcon(name)])),
    colors: {
      primaryFixed: colors.success,
      styleSelected: withAlpha(colors.ink, 0.12),
      glow: withAlpha(colors.accent, 0.33),
    },
  }
  return (
    <TopLevelPageScaffold
      title={common.aiCreate}
      titleIcon={<AppIcon icon={{ path: 'assets/icons/imgGenAppBar.svg', package: 'funnel_aicreate' }} label="" />}
      home
      feature="textToImage"
      onProjects={openAiCreateProjects}
    >
      <div className={pageStyles.surface}>
        <RemoteSurfaceView
          package="aicreate"
          page="input"
          data={{ page, content }}
          slots={{
            queue: () => <RecentArtsStrip />,
            // The wrapping div gives `showPrompt` an element to scroll to.
            prompt: () => (
              <div ref={promptHost}>
                <AiCreatePromptBox
                  prompt={form.prompt}
                  onPrompt={(prompt) => set({ prompt })}
                  options={form.options}
                  onOptions={(options) => set({ options })}
                />
              </div>
            ),
          }}
          actions={{
            // The prompt is scrolled into view at once here, whereas a tapped card waits for
            // `tryExample` first.
            inspiration: () => {
              surprise(inspirations)
              showPrompt()
            },
            create: () => void create(),
            styles: () => setStylesOpen(!stylesOpen),
            // The index arrives from the surface as an untyped value, so it is checked before it
            // enters the form.
            style: ({ index }) => {
              logAnalyticsEvent('ac_style_pick')
              if (typeof index === 'number') set({ style: index })
            },
            card: cardAction('AI Create', model, (example) => {
              // The page scrolls only if the example was really taken over; otherwise it stays
              // where the card was tapped.
              void tryExample(example).then((taken) => taken && showPrompt())
            }),
          }}
        />
      </div>
    </TopLevelPageScaffold>
  )
}
