/*
 * Offers what can stand behind a person who was cut out: nothing, a blur, a photo or a colour,
 * followed by the further options of the caller. A choice becomes a `Behind`, which goes into the
 * clip's cut-out as a preview of the session. The current choice is read back from the item; the
 * one state kept here is whether the colours are open. Colour and photo need a second step before
 * the film changes: a swatch, or a picked file that has been copied.
 */
import { useState } from 'react'
import { platform } from '@/app/environment'
import { ColorSwatches, swatchColors } from '@/editing/panels/ColorSwatches'
import { type IconOption, OptionIconStrip } from '@/editing/panels/OptionIconStrip'
import type { TimelineItem } from '@/engine/film/film'
import { versionFolder } from '@/engine/film/filmFiles'
import { type Behind, setCutOut, withBehind } from '@/gui_editor_video/film/edits/cutOut'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useTexts } from '@/l10n/useTexts'
import { getImage } from '@/media/pick/mediaPicker'
import { nextTimeMs } from '@/platform/files'
import { endingOf } from '@/platform/mediaType'

type Kind = 'transparent' | 'blurred' | 'image' | 'color'

const colors = [...swatchColors, '#607d8b', '#000000']
/**
 * Colours are numbers in the film and text in the swatches. The zeros in front matter: 255 becomes
 * "#0000ff", and `onSelect` turns that back into 255.
 */
const hexOf = (color: number): string => `#${color.toString(16).padStart(6, '0')}`

/** What stands behind somebody who was cut out of a clip. `others` are further things to do. */
export function BehindOptions<K extends string>({
  item,
  others,
  onOther,
}: {
  item: TimelineItem
  others: readonly IconOption<K>[]
  onOther: (key: K) => void
}) {
  const session = useFilmSession()
  const [common, texts] = [useTexts('common'), useTexts('editor')]
  const { replaceKind = 'transparent', replaceColor } = item.cutOut ?? {}
  // The item decides only at the beginning. Later `choose` does, so the strip can mark the colour
  // before any has been put into the film.
  const [isColoring, setColoring] = useState(replaceKind === 'color')
  const put = (behind: Behind) => session.preview((film) => setCutOut(film, item.clipId, withBehind(item, behind)))
  // The colour alone changes nothing in the film and only opens the swatches. A photo that was not
  // picked leaves the old background, and a key that is none of the four goes to the caller.
  const choose = (key: Kind | K) => {
    setColoring(key === 'color')
    if (key === 'transparent') put({})
    else if (key === 'blurred') put({ replaceKind: 'blurred' })
    else if (key === 'image') void pickBehind(session, item).then((behind) => behind && put(behind))
    else if (key !== 'color') onOther(key as K)
  }
  const options: IconOption<Kind | K>[] = [
    { key: 'transparent', icon: 'transparent', label: texts.transparent },
    { key: 'blurred', icon: 'blur', label: texts.blurLabel },
    { key: 'image', icon: 'bgdImage', label: common.photographWord },
    { key: 'color', icon: 'colors', label: common.color },
    ...others,
  ]
  return (
    <>
      {isColoring && (
        <ColorSwatches
          colors={colors}
          selected={replaceColor === undefined ? null : hexOf(replaceColor)}
          onSelect={(color) => put({ replaceKind: 'color', replaceColor: Number.parseInt(color.slice(1), 16) })}
        />
      )}
      <OptionIconStrip options={options} selected={isColoring ? 'color' : (replaceKind as Kind)} onSelect={choose} />
    </>
  )
}

/** The film keeps a copy: a picked photo goes after a while. */
async function pickBehind({ procFolder }: FilmSession, item: TimelineItem): Promise<Behind | null> {
  const picked = await getImage()
  if (!picked) return null
  const copied = await runWithBusyIndicator(async () => {
    const { type } = await platform().codec.size(picked)
    // The ending comes from the type that the codec reports. The path is relative to the project's
    // `procFolder`, which is put in front only for copying, and the film remembers the short form.
    const path = `${versionFolder(item)}behind_${nextTimeMs()}.${endingOf(type)}`
    await platform().files.copy(picked, procFolder + path)
    return path
  })
  // Null also when the copying gave no path, so that the film never names a photo that was not
  // copied.
  return copied ? { replaceKind: 'image', replaceImagePath: copied } : null
}
