/*
 * Draws the AI chat and passes what the person does on to an `AiChatSession`, which owns the
 * conversation, its files and its jobs. The page itself keeps only the prompt, the full view and
 * the suggestion last picked. A remote layout arranges the screen: `data` tells it what to show,
 * `slots` fill its places with React views, and `actions` answer its taps. Changes flow back
 * through the session's `state` and `taking`, which redraw the page. `useChatSession` opens the
 * session and closes it with the page.
 */
import { useEffect, useRef, useState } from 'react'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { logError } from '@/app/logging/log'
import { editorFor, leadsSomewhere, openDoor } from '@/app/routing/doors'
import { navigator } from '@/app/routing/navigator'
import { useScreenMetrics } from '@/app/screen'
import { usePriceText } from '@/credits/prices'
import styles from '@/features/create_chat/chat/AiChatPage.module.css'
import { AiChatSession } from '@/features/create_chat/chat/AiChatSession'
import {
  canRetry,
  isBusy,
  isVideo,
  nextTurnInputs,
  openTurn,
  selectedOutput,
  showsSuggestions,
  stripPaths,
} from '@/features/create_chat/chat/chatState'
import { OutputViewer } from '@/features/create_chat/chat/OutputViewer'
import { type ChatSuggestion, loadSuggestions } from '@/features/create_chat/chat/suggestions'
import { TranscriptSheet } from '@/features/create_chat/chat/TranscriptSheet'
import {
  ActionRow,
  AttachmentStrip,
  MessageBubble,
  PendingReplyRow,
  PromptField,
  SuggestionChips,
} from '@/features/create_chat/chat/transcriptViews'
import { acceptWithinLimits, canAdd, canSend, turnOrder } from '@/features/create_chat/chat/turn'
import { isPromptShortEnough } from '@/generate/promptLength'
import { downloadResult, shareResult } from '@/gui_widgets/bars/resultActions'
import { PageBackdrop } from '@/gui_widgets/bars/scaffolds'
import { Button } from '@/gui_widgets/controls/Button'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { kitIcon } from '@/gui_widgets/images/svgAsset'
import { generalErrorText } from '@/gui_widgets/popups/messages'
import { showOverlayToast } from '@/gui_widgets/popups/notices'
import { useClose, useIsSeen, useRoute } from '@/gui_widgets/routeContext'
import { cssColor, withAlpha } from '@/gui_widgets/theme/color'
import { useColorScheme } from '@/gui_widgets/theme/theme'
import { useTexts } from '@/l10n/useTexts'
import { getMedia, getMediaMulti } from '@/media/pick/mediaPicker'
import { useValue } from '@/platform/notifier'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'

/** Room of the bar above the picture. */
const barHeight = 52

/** A conversation about photos and videos: every turn asks for a change, and every answer is the changed picture. */
export function AiChatPage({ project = null }: { project?: string | null }) {
  const { session, suggestions } = useChatSession(project)
  const chat = useValue(session.state)
  // True while picked media is being looked at and copied; sending waits for it, or the turn would
  // go out without that media.
  const isTaking = useValue(session.taking)
  const texts = useTexts('aichat')
  const common = useTexts('common')
  const colors = useColorScheme()
  const { usableHeight } = useScreenMetrics()
  const [prompt, setPrompt] = useState('')
  const [fullView, setFullView] = useState(false)
  const promptField = useRef<HTMLTextAreaElement>(null)
  /** The suggestion in the prompt. It costs nothing until the person sends it. */
  const idea = useRef<{ readonly label: string; readonly wish: string } | null>(null)

  const busy = isBusy(chat)
  const output = selectedOutput(chat)
  // Priced by what the next turn would take along, so it changes with each attachment. An empty
  // text hides the price through `hasCredit`.
  const credit = usePriceText(turnOrder(nextTurnInputs(chat), chat.seconds))
  const strip = stripPaths(chat)

  /** A wish without a photo: sending it asks for one first, and then the price shows. */
  const lacksPhoto = prompt.trim() !== '' && !busy && !nextTurnInputs(chat).length

  // Serves both the send button and the submit of the prompt field. The field can submit whatever
  // the button shows, so the conditions behind `canSend` are checked again here.
  const send = () => {
    if (isTaking) return
    // The prompt is left in place, so after picking a photo the person sends the same wish with a
    // second tap.
    if (lacksPhoto) return void add()
    if (!canSend(chat, prompt) || !isPromptShortEnough(prompt)) return
    // Clearing takes effect with the next render; `prompt` below still holds the text that was
    // typed.
    setPrompt('')
    // An idea that was taken as it stands is better said in its own words.
    if (idea.current?.label === prompt) void session.send(idea.current.wish, prompt)
    else void session.send(prompt)
  }
  const add = async () => {
    if (!canAdd(chat)) return
    logAnalyticsEvent('aichat_input_pick', { source: 'add' })
    const picked = await getMediaMulti()
    // Measured against the session's present state, because `chat` dates from before the picker
    // opened and may be out of date by now.
    const kept = acceptWithinLimits(session.state.value, picked)
    if (kept.length < picked.length) showOverlayToast(texts.addUpTo3Photos3Videos)
    await session.take(kept)
  }
  // The tap opens the editor for the selected result; the viewer gets this handler only where that
  // editor leads somewhere.
  const edit = () => {
    if (!output) return
    const video = isVideo(output)
    logAnalyticsEvent('aichat_editor_tap', { type: video ? 'video' : 'image' })
    void openDoor(editorFor(output, video))
  }
  // Full view hides the transcript, so the prompt gives up its focus. The other way round,
  // focusing the prompt or dragging the sheet ends full view.
  const showFull = (on: boolean) => {
    setFullView(on)
    if (on) promptField.current?.blur()
  }
  return (
    <>
      <h1 className="unseen">{texts.aiChat}</h1>
      <RemoteSurfaceView
        package="aichat"
        page="chat"
        data={{
          page: {
            title: texts.aiChat,
            hasOutput: output !== undefined,
            hasStrip: strip.length > 0,
            canAdd: canAdd(chat),
            canSend: !isTaking && (lacksPhoto || canSend(chat, prompt)),
            credit,
            hasCredit: credit !== '',
            icons: {
              save: { ...kitIcon('save'), label: common.save },
              share: { ...kitIcon('share'), label: common.share },
              lightning: kitIcon('lightning'),
            },
            colors: { sheetShadow: withAlpha(colors.shade, 0.15) },
          },
        }}
        slots={{
          // The invitation to add a photo shows only while the chat has neither sources nor
          // results; after that the viewer has something to draw.
          output: () => (
            <div className={styles.output}>
              <PageBackdrop />
              {!chat.sources.length && !chat.outputs.length && (
                <EmptyState icon="gallery" title={texts.aiChat}>
                  <Button icon="plus" onClick={() => void add()}>
                    {common.addPhoto}
                  </Button>
                </EmptyState>
              )}
              <OutputViewer
                outputs={chat.outputs}
                selected={chat.selected}
                onSelect={(index) => session.select(index)}
                firstSource={chat.sources[0]}
                fullView={fullView}
                onFullView={showFull}
                onEdit={output && leadsSomewhere(editorFor(output, isVideo(output))) ? edit : undefined}
              />
            </div>
          ),
          // When the layout does not let the sheet fill its place, its room is the usable height
          // less the bar, never below zero: 800 gives 748. `newest` is a key that changes when a
          // message is added or when the turn or its job starts or ends, as from "3 true false" to
          // "3 true true".
          transcript: ({ fill }) => (
            <TranscriptSheet
              room={fill === true ? undefined : Math.max(usableHeight - barHeight, 0)}
              hidden={fullView}
              newest={`${chat.messages.length} ${busy} ${chat.jobRunning}`}
              onDragStart={() => setFullView(false)}
            >
              {chat.messages.map((message, index) => (
                <MessageBubble key={index} message={message} />
              ))}
              {showsSuggestions(chat) && suggestions.length > 0 && (
                <SuggestionChips
                  suggestions={suggestions}
                  onPick={({ id, prompt: wish }, label) => {
                    // The chip only fills the prompt. `send` compares the prompt with this label:
                    // unchanged, it sends `wish` and shows the label in the bubble; after any
                    // edit, the typed words go out as they are.
                    logAnalyticsEvent('aichat_chip_pick', { id })
                    idea.current = { label, wish }
                    setPrompt(label)
                    promptField.current?.focus()
                  }}
                />
              )}
              {canRetry(chat) && (
                <ActionRow icon="refresh" label={common.tryAgain} onTap={() => void session.retry()} />
              )}
              {busy && (
                <PendingReplyRow
                  isVideo={isVideo(openTurn(chat)?.outputPath ?? '')}
                  jobOf={() => session.job}
                  onCancel={() => void session.cancel()}
                />
              )}
            </TranscriptSheet>
          ),
          // Without `onRemove` the strip offers no removal. A busy chat must keep its files, and
          // `session.remove` refuses then as well.
          inputs: () => (
            <AttachmentStrip paths={strip} onRemove={busy ? undefined : (path) => void session.remove(path)} />
          ),
          prompt: () => (
            <PromptField
              ref={promptField}
              value={prompt}
              onChange={setPrompt}
              onFocus={() => setFullView(false)}
              onSubmit={send}
            />
          ),
          // The layout names its glyphs by string. A name missing from the table yields an empty
          // pair and throws, so a layout that does not fit this page shows up at once instead of
          // leaving a blank button.
          glyph: ({ icon, color, size }) => {
            const glyphs = { back: ['back_arrow', common.back], add: ['plus', common.add], send: ['send', common.send] }
            const [name, label] = glyphs[icon as keyof typeof glyphs] ?? []
            if (!name) throw new Error(`icon: the AI chat layout names a glyph the page does not draw ("${icon}")`)
            return (
              <AppIcon
                icon={name}
                label={label}
                directional={icon !== 'add'}
                size={typeof size === 'number' ? size : undefined}
                color={typeof color === 'number' ? cssColor(color) : undefined}
              />
            )
          },
        }}
        actions={{
          back: () => void navigator().leave(),
          save: () => {
            void downloadResult({ feature: 'aiChatEdit', path: output })
          },
          share: () => {
            void shareResult({ feature: 'aiChatEdit', path: output })
          },
          add: () => void add(),
          send,
        }}
      />
    </>
  )
}

/** The chat of a page, from its opening to its end. A new one asks for a photo or video; it can be added later as well. */
function useChatSession(project: string | null) {
  // The initializer function makes one session for the life of the page; calling the constructor
  // directly would build a new one at every render.
  const [session] = useState(() => new AiChatSession())
  const isSeen = useIsSeen()
  // Outside a route the layer counts as 0.
  const layer = useRoute()?.key ?? 0
  // The session must hear of every change of place: it follows results only while it is seen, and
  // shows its page to the background jobs under this layer.
  useEffect(() => session.setPlace(isSeen, layer), [session, isSeen, layer])
  const [suggestions, setSuggestions] = useState<readonly ChatSuggestion[]>([])
  const close = useClose()
  useEffect(() => {
    logScreenView('aichat_init')
    // Guards what finishes late: after the cleanup no suggestions are set, no error is shown and
    // no page is closed.
    let mounted = true
    const leave = () => {
      if (mounted) close()
    }
    const start = async () => {
      // Not awaited, so slow suggestions do not delay the opening of the chat.
      void loadSuggestions().then((loaded) => mounted && setSuggestions(loaded))
      // Must finish before the check below, which reads the sources that opening has put into the
      // state.
      await session.open(project)
      // Only a new, empty chat goes straight to the picker. An existing project has its own
      // content, and a page that is gone must not open one.
      if (!mounted || project || session.state.value.sources.length) return
      logAnalyticsEvent('aichat_input_pick', { source: 'entry' })
      const picked = await getMedia()
      // Picking nothing leaves the chat open with its greeting; the person can still add media
      // later.
      if (picked) await session.take([picked])
    }
    // Opening throws when the folder of the project does not exist. Such a page has nothing to
    // show, so it reports the error and closes itself.
    start().catch((error) => {
      logError(`AI chat: failed to load the session ${project}`, error)
      if (!mounted) return
      showOverlayToast(generalErrorText(), { type: 'error' })
      leave()
    })
    // Ends the listening only. A job that was started goes on, and its result is found when the
    // chat is opened again.
    return () => {
      mounted = false
      session.close()
    }
  }, [session, project, close])
  return { session, suggestions }
}
