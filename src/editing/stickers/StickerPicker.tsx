/*
 * Shows stickers in tabs or as results of a search, and hands a tapped one on once its file is on
 * the device. The catalogue is loaded first; then the typed word goes through a pause and a search
 * into the grid, and a tap goes through the download to `onPick`. Both paths are asynchronous and
 * can be overtaken, so both check before they take effect whether they still count: a search by a
 * flag of its own effect, a pick by a reference to the last tapped sticker.
 */
import { useEffect, useRef, useState } from 'react'
import { logError } from '@/app/logging/log'
import { useUpright } from '@/editing/page/useUpright'
import { useChosenInMiddle } from '@/editing/panels/middle'
import styles from '@/editing/stickers/StickerPicker.module.css'
import {
  bringSticker,
  findStickers,
  loadStickers,
  type Sticker,
  type StickerCatalogue,
  type StickerTab,
  stickerTabs,
} from '@/editing/stickers/stickers'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import { Chip } from '@/gui_widgets/controls/Chip'
import { Choices } from '@/gui_widgets/controls/Choices'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { showOverlayToast } from '@/gui_widgets/popups/notices'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'
import { mediaFailureText } from '@/media/pick/mediaPicker'

interface StickerPickerProps {
  /** The path of the one that shows. */
  chosen: string | null
  /** Called once its file is there. */
  onPick: (sticker: Sticker) => void
}

/** Stickers in tabs, or those for a word. */
export function StickerPicker(props: StickerPickerProps) {
  const catalogue = useLoaded(loadStickers, [])
  return catalogue ? (
    <Stickers {...props} catalogue={catalogue} />
  ) : (
    <ProgressRing size={32} className={styles.waiting} />
  )
}

/** So long nobody types before the search begins. */
const pauseMs = 250

/**
 * Stands apart from the loading so that the catalogue is there on its first render, when the
 * opening tab is worked out.
 */
function Stickers({ chosen, onPick, catalogue }: StickerPickerProps & { catalogue: StickerCatalogue }) {
  const texts = useTexts('editor')
  const common = useTexts('common')
  const upright = useUpright()
  // Worked out once, at the start. A sticker may stand in several tabs; the first in the order of
  // `stickerTabs` wins, and "emoji" opens if none has it.
  const [tab, setTab] = useState<StickerTab>(
    () => stickerTabs.find((name) => catalogue.tabs[name].some(({ path }) => path === chosen)) ?? 'emoji',
  )
  /** What is searched for; null while the tabs show. */
  const [word, setWord] = useState<string | null>(null)
  // Trimmed, so a space typed after the word starts no new search. A closed search and an empty
  // field both come in as an empty word.
  const found = useFound(word?.trim() ?? '', catalogue)
  const { coming, pick } = usePicking(onPick)
  const tabs = useRef<HTMLDivElement>(null)
  // The strip is gone while the search field shows. Passing null then makes the return to the tabs
  // a change, which moves the selected tab into the middle again.
  useChosenInMiddle(tabs, word === null ? tab : null)
  // An open but empty field still shows the tab. Before the first answer `found` is null, and then
  // neither tiles nor the line about no fitting sticker appear.
  const shown = word?.trim() ? found : catalogue.tabs[tab]
  return (
    <div className={`${styles.picker} ${upright ? styles.low : ''}`}>
      <div className={styles.head}>
        <IconButton
          icon={word === null ? 'search' : 'back_arrow'}
          label={word === null ? texts.searchStickers : common.back}
          size={40}
          onClick={() => setWord(word === null ? '' : null)}
        />
        {word === null ? (
          <div ref={tabs} className={styles.tabs}>
            <Choices role="tablist" aria-label={texts.stickers} className={styles.row}>
              {stickerTabs.map((name) => (
                <Chip key={name} role="tab" selected={name === tab} onClick={() => setTab(name)}>
                  {texts[name]}
                </Chip>
              ))}
            </Choices>
          </div>
        ) : (
          <input
            // biome-ignore lint/a11y/noAutofocus: it was asked for just now
            autoFocus
            type="search"
            dir="auto"
            className={styles.field}
            value={word}
            placeholder={texts.searchStickers}
            aria-label={texts.searchStickers}
            onChange={({ target }) => setWord(target.value)}
          />
        )}
      </div>
      <div key={word === null ? tab : 'found'} className={styles.grid}>
        {shown?.map((sticker) => (
          <button
            key={sticker.path}
            type="button"
            className={styles.tile}
            aria-label={sticker.label}
            aria-pressed={sticker.path === chosen}
            aria-busy={sticker === coming}
            onClick={() => void pick(sticker)}
          >
            <MediaImage src={sticker.url ?? sticker.path} fit="contain" width="100%" height="100%" />
            {sticker === coming && <ProgressRing size={24} className={styles.coming} />}
          </button>
        ))}
        {shown?.length === 0 && <p className={styles.none}>{texts.noStickerFits}</p>}
      </div>
    </div>
  )
}

/** What fits the word. While the next answer is on its way the last one stays. */
function useFound(word: string, catalogue: StickerCatalogue): readonly Sticker[] | null {
  const [found, setFound] = useState<readonly Sticker[] | null>(null)
  useEffect(() => {
    // Clears the results, so a later search does not begin with those of an earlier word.
    if (!word) return setFound(null)
    // Belongs to this run of the effect. Clearing the timer stops a search that has not begun; one
    // already on its way runs on, and this flag keeps its late answer out.
    let isOld = false
    // If "b" is followed by "ba" after 100 ms, the first timer is cleared and only "ba" is sought,
    // 250 ms after it was typed.
    const timer = setTimeout(async () => {
      const stickers = await findStickers(word, catalogue)
      if (!isOld) setFound(stickers)
    }, pauseMs)
    return () => {
      isOld = true
      clearTimeout(timer)
    }
  }, [word, catalogue])
  return found
}

/** Brings the file of what was tapped last. Whatever was tapped before that counts no more, also when it fails. */
function usePicking(onPick: (sticker: Sticker) => void) {
  const [coming, setComing] = useState<Sticker | null>(null)
  // A reference, because a pick that is waiting has to see what was tapped since; the state it
  // closed over would be that of an older render.
  const last = useRef<Sticker | null>(null)
  // The panel may have changed while it was on its way.
  const latest = useLatest(onPick)
  // Once the picker is gone no sticker equals null: a running download may still finish and keep
  // its file, but it picks nothing and shows no message.
  useEffect(
    () => () => {
      last.current = null
    },
    [],
  )
  const pick = async (sticker: Sticker) => {
    // Has to come before the wait, so that picks already under way find themselves overtaken.
    last.current = sticker
    ;(document.activeElement as HTMLElement | null)?.blur()
    // Stickers of the app have no `url` and need no ring. Null also takes away the ring of a
    // download that this tap has overtaken.
    setComing(sticker.url ? sticker : null)
    try {
      await bringSticker(sticker)
      if (last.current === sticker) latest.current(sticker)
    } catch (error) {
      // Logged for an overtaken sticker too; the message to the person depends on the check below.
      logError('_StickerPickerBody: failed to download Giphy sticker', error)
      if (last.current === sticker) showOverlayToast(mediaFailureText(error), { type: 'error' })
    }
    // Without the check, an earlier download that ends would take the ring from the one still
    // coming.
    if (last.current === sticker) setComing(null)
  }
  return { coming, pick }
}
