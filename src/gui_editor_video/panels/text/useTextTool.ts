import { useEffect, useRef, useState } from 'react'
import type { TextOverlayStyle, TimelineItem } from '@/engine/film/film'
import { endOf, isAt } from '@/engine/film/times'
import { addText, setText } from '@/gui_editor_video/film/edits/texts'
import { find } from '@/gui_editor_video/film/timeline'
import { oneFrame } from '@/gui_editor_video/items/itemKeyframes'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { useValue } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

/** So long nobody types before the text moves again. */
const pauseMs = 1200

interface Opened {
  /** The text that is changed; null for a new one. */
  readonly id: string | null
  readonly text: TextOverlayStyle
  /** Where the playhead was. */
  readonly seconds: number
}

function openedOn({ state, selectedItem, playhead }: FilmSession, firstPreset: string): Opened {
  const item = state.value.tool?.kind === 'editText' ? selectedItem?.item : undefined
  const text = item?.text ?? { assetPath: firstPreset, customText: '' }
  return { id: item?.text ? item.clipId : null, text, seconds: playhead.value }
}

/**
 * The text that the open tool makes or changes, on the picture with every letter. While a person types it stands there
 * whole, on the picture that they have chosen; then it moves, again and again.
 */
export function useTextTool(firstPreset: string, ratioOf: (assetPath: string) => number) {
  const session = useFilmSession()
  const { player } = session
  const [opened] = useState(() => openedOn(session, firstPreset))
  const [text, setOwnText] = useState(opened.text)
  const latest = useRef(text)
  const made = useRef<string | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)

  const shown = () => find(session.shown.value, opened.id ?? made.current)?.item
  const move = () => {
    session.written.value = null
    const item = shown()
    if (item) player.play({ from: item.startSec, to: endOf(item), loop: true })
  }
  const stand = () => {
    const item = shown()
    player.pause()
    if (item) standAt(session, item, opened.seconds)
  }

  function change(changes: Partial<TextOverlayStyle>): void {
    const next = { ...latest.current, ...changes }
    latest.current = next
    setOwnText(next)
    session.preview((film) =>
      opened.id ? setText(film, opened.id, next) : addText(film, next, ratioOf(next.assetPath), opened.seconds),
    )
    if (!opened.id) session.selected.value = made.current = newText(session)
    clearTimeout(timer.current)
    if (changes.customText === undefined) move()
    else {
      stand()
      timer.current = setTimeout(move, pauseMs)
    }
  }

  // Undo takes back what the tool has tried, also in its controls.
  const isTried = useValue(session.state).tool?.previews
  const wasTried = useRef(isTried)
  useEffect(() => {
    if (wasTried.current && isTried === false && latest.current.customText.trim()) {
      latest.current = opened.text
      setOwnText(opened.text)
    }
    wasTried.current = isTried
  }, [isTried, opened])

  useEffect(
    () => () => {
      clearTimeout(timer.current)
      player.pause()
      session.written.value = null
      const { customText } = latest.current
      // Whoever goes back loses no words, only what they looked like.
      if (opened.id && customText.trim()) session.change((film) => setText(film, opened.id!, { customText }))
      const item = find(session.kept, opened.id ?? made.current)?.item
      if (!opened.id) session.selected.value = item?.clipId ?? null
      // At its first moment there is nothing of it yet: it stands there until the film goes on.
      if (item && (!opened.id || isAt(item, opened.seconds))) standAt(session, item, opened.seconds)
      else session.seek(opened.seconds)
    },
    [session, player, opened],
  )

  return { text, change, isNew: !opened.id }
}

/** Shows a text whole, on the picture that the person has chosen for it. */
function standAt(session: FilmSession, item: TimelineItem, seconds: number): void {
  session.seek(clamp(seconds, item.startSec, endOf(item) - oneFrame))
  session.written.value = item.clipId
}

/** The text that shows and is not in the film yet. */
function newText({ shown, kept }: FilmSession): string | null {
  return shown.value.textClips.find(({ clipId }) => !find(kept, clipId))?.clipId ?? null
}
