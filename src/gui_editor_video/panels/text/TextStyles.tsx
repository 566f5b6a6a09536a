/*
 * Offers the animations, fonts and colours of a text under tabs and reports each choice as a
 * partial change of its style. The style comes in from the parent and only the open tab is kept
 * here, so a choice shows once the parent passes the new style back. Each of the three grids fills
 * one field: assetPath, fontFamily or color. A font or colour chosen again is sent as undefined,
 * whereas an animation is sent as it is, since a text needs one.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import type { MediaItem } from '@/content/catalogue'
import { itemName } from '@/content/itemTitle'
import { ColorSwatches, swatchColors } from '@/editing/panels/ColorSwatches'
import { useChosenInMiddle } from '@/editing/panels/middle'
import type { TextOverlayStyle } from '@/engine/film/film'
import { fontFamilies } from '@/engine/text/fonts'
import { sampleOf, scriptOf } from '@/engine/text/scripts'
import { loadFontsFor } from '@/gui_editor/text/fonts'
import { differentIn, lookOf, type TextStylePreset } from '@/gui_editor/text/textStyles'
import { useClipPictures } from '@/gui_editor_video/panels/clipPictures'
import { MovingTile } from '@/gui_editor_video/panels/MovingTile'
import styles from '@/gui_editor_video/panels/text/TextPanel.module.css'
import type { TextCatalogue } from '@/gui_editor_video/panels/text/textCatalogue'
import { Chip } from '@/gui_widgets/controls/Chip'
import { Choices } from '@/gui_widgets/controls/Choices'
import { KitText } from '@/gui_widgets/controls/KitText'
import { useTexts } from '@/l10n/useTexts'

interface TextStylesProps {
  catalogue: TextCatalogue
  text: TextOverlayStyle
  /**
   * Holds only the field that was chosen. The key is there even when its value is undefined, which
   * stands for the preset's own font or colour.
   */
  onChange: (changes: Partial<TextOverlayStyle>) => void
}

/** How a text moves, its font and its colour. What is chosen a second time is the preset's own again. */
export function TextStyles({ catalogue, text, onChange }: TextStylesProps) {
  const { animations } = useTexts('editor')
  const { color } = useTexts('common')
  // Either 'moving', 'color' or the name of a group of fonts.
  const [tab, setTab] = useState('moving')
  const tabs = useRef<HTMLDivElement>(null)
  useChosenInMiddle(tabs, tab)
  // Undefined under the two fixed tabs, so no font grid is shown there.
  const group = catalogue.fonts.find(({ name }) => name === tab)
  // Pairs of the key and the title of a tab: the groups of the catalogue stand between the two
  // fixed ones.
  const names = [['moving', animations], ...catalogue.fonts.map(({ name, title }) => [name, title]), ['color', color]]
  return (
    <>
      <div ref={tabs}>
        <Choices role="tablist" className={styles.tabs}>
          {names.map(([name, title]) => (
            <Chip key={name} role="tab" selected={name === tab} onClick={() => setTab(name!)}>
              {title}
            </Chip>
          ))}
        </Choices>
      </div>
      {tab === 'moving' && (
        <Presets
          presets={catalogue.presets}
          chosen={text.assetPath}
          onChoose={(assetPath) => onChange({ assetPath })}
        />
      )}
      {group && (
        <FontGrid
          fonts={group.fonts}
          text={text}
          onChoose={(family) => onChange({ fontFamily: family === text.fontFamily ? undefined : family })}
        />
      )}
      {tab === 'color' && <Colors chosen={text.color} onChoose={(color) => onChange({ color })} />}
    </>
  )
}

interface PresetsProps {
  presets: readonly MediaItem[]
  /**
   * The file path of a preset, which is what the tiles are compared with.
   */
  chosen: string
  onChoose: (assetPath: string) => void
}

/**
 * The pictures are read once and shared by all tiles. Until they are there the tiles are empty,
 * but can be chosen already.
 */
function Presets({ presets, chosen, onChoose }: PresetsProps) {
  const pictures = useClipPictures()
  const grid = useRef<HTMLDivElement>(null)
  useChosenInMiddle(grid, chosen)
  return (
    <div ref={grid} className={styles.grid}>
      {presets.map((preset) => (
        <button
          key={preset.filePath}
          type="button"
          className={styles.tile}
          aria-label={itemName(preset)}
          aria-pressed={preset.filePath === chosen}
          onPointerDown={keepKeyboard}
          onClick={() => onChoose(preset.filePath)}
        >
          <span className={styles.moving}>
            {pictures && <MovingTile kind="text" item={preset} pictures={pictures} />}
          </span>
        </button>
      ))}
    </div>
  )
}

interface FontGridProps {
  fonts: readonly TextStylePreset[]
  text: TextOverlayStyle
  onChoose: (family: string) => void
}

/** Fonts as they write the person's script. Those that leave it to the same other font are one. */
function FontGrid({ fonts, text, onChoose }: FontGridProps) {
  // Follows what the person has typed. Where no script is found, the fonts are shown with Latin
  // letters.
  const script = scriptOf(text.customText)
  const sample = script ? sampleOf[script] : 'Aa'
  // Kept between renders because the effect below depends on it: a new array each time would ask
  // for the fonts on each render.
  const offered = useMemo(() => differentIn(script, fonts), [script, fonts])
  useEffect(() => {
    // Asks for the characters of the sample and of the font's name. Nobody waits for it, so the
    // tiles show at once.
    for (const { name, displayName } of offered) void loadFontsFor(sample + displayName, name)
  }, [offered, sample])
  // Searched among all fonts of the group, as the chosen one may have been merged into another
  // with the same look; the tile that stands for both is then marked. If the text's font is not in
  // this group, no tile is.
  const own = fonts.find(({ name }) => name === text.fontFamily)
  return (
    <div className={styles.grid}>
      {offered.map((font) => (
        <button
          key={font.name}
          type="button"
          className={styles.tile}
          aria-pressed={own !== undefined && lookOf(script, font) === lookOf(script, own)}
          onPointerDown={keepKeyboard}
          onClick={() => onChoose(font.name)}
        >
          <span className={styles.sample} style={{ fontFamily: fontFamilies(sample, font.name) }}>
            {sample}
          </span>
          <KitText maxLines={2}>{font.displayName}</KitText>
        </button>
      ))}
    </div>
  )
}

const black = '#000000'

/**
 * A swatch that is tapped again gives undefined, the preset's own colour. A mixed colour is passed
 * on as it is, even if it equals the chosen one.
 */
function Colors({ chosen, onChoose }: { chosen: number | undefined; onChoose: (color: number | undefined) => void }) {
  // Padded to six digits so that it can equal a swatch: 255 is 'ff' in hexadecimal and becomes
  // '#0000ff'.
  const selected = chosen === undefined ? null : `#${chosen.toString(16).padStart(6, '0')}`
  // The way back: '#0000ff' loses its first character and is read as 255.
  const numberOf = (color: string) => Number.parseInt(color.slice(1), 16)
  return (
    <ColorSwatches
      colors={[...swatchColors, black]}
      selected={selected}
      onSelect={(color) => onChoose(color === selected ? undefined : numberOf(color))}
      onMix={(color) => onChoose(numberOf(color))}
    />
  )
}

/** Whoever types goes on typing. */
const keepKeyboard = (event: React.PointerEvent) => event.preventDefault()
