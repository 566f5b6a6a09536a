// Writes the app's icons, logos and button pictures into public/: `node tools/run.mjs tools/icons.ts`.
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import sharp from 'sharp'
import { aiChat, editorAppBar, headshotAppBar, imgGenAppBar, logoMakerAppBar, oldCamera } from './icons/app'
import { cookieSvg } from './icons/cookie'
import { editorDetails } from './icons/editorDetails'
import { editorTools } from './icons/editorTools'
import { type Glyph, glyphSvg } from './icons/glyph'
import { barBackgrounds, homeButtons } from './icons/homeButtons'
import { kitIcons } from './icons/kit'
import { layoutIcons } from './icons/layouts'
import { appIconSvg, logoSvg, makerLogoSvg, maskableIconSvg } from './icons/logo'
import { cameraIcons, collageIcons, parallaxIcons, settingsIcons, stylmoIcons, videoEditorIcons } from './icons/others'

/**
 * The path is taken below public/, and public/ itself from the working directory, so the script
 * has to be started in the project's root.
 */
function write(path: string, content: string | Uint8Array): void {
  // writeFileSync makes no folders, so a missing one would end the script with an error. With
  // recursive, a folder that exists already is no error.
  mkdirSync(dirname(`public/${path}`), { recursive: true })
  // An older file is overwritten. Nothing here deletes the file of an icon whose key was removed.
  writeFileSync(`public/${path}`, content)
}

/**
 * The key becomes the file's name: aiChat in assets/icons ends up as
 * public/assets/icons/aiChat.svg.
 */
function writeIcons(folder: string, icons: Record<string, Glyph>): void {
  for (const [name, glyph] of Object.entries(icons)) write(`${folder}/${name}.svg`, glyphSvg(glyph))
}

/** `width` in pixels. */
const writePng = async (path: string, svg: string, width: number) =>
  write(path, await sharp(Buffer.from(svg), { density: 600 }).resize({ width }).png({ palette: true }).toBuffer())

// On a name that both tables hold, the later spread wins and only one file is written.
writeIcons('packages/gui_widgets/assets/icons', { ...kitIcons, ...settingsIcons })
writeIcons('packages/gui_editor/assets/icons', { ...editorDetails, ...editorTools })
writeIcons('packages/remote_ui/assets/icons', layoutIcons)
writeIcons('packages/gui_editor_video/assets/icons', videoEditorIcons)
writeIcons('packages/gui_parallax/assets/icons', parallaxIcons)
writeIcons('packages/gui_collage/assets/icons', collageIcons)
writeIcons('packages/funnel_stylmo/assets/icons', stylmoIcons)
writeIcons('packages/funnel_vintagecam/assets/vintagecam_design', cameraIcons)
writeIcons('packages/funnel_aicreate/assets/icons', { imgGenAppBar })
writeIcons('packages/funnel_avatars/assets/icons', { headshotAppBar })
writeIcons('packages/funnel_logomaker/assets/icons', { logoMakerAppBar })
// The key is spelled out because the file's name differs from that of the constant.
writeIcons('packages/funnel_vintagecam/assets/home_button', { old_cam_icon: oldCamera })
writeIcons('assets/icons', { aiChat, editorAppBar })
// These pairs bring their whole path below public/ with them, so they go straight to write.
for (const [path, svg] of [...homeButtons(), ...barBackgrounds()]) write(path, svg)

/**
 * Each colour is named after the background it stands on, so the white one goes into the Dark
 * files.
 */
const onDark = '#ffffff'
const onLight = '#111540'
write('assets/icons/logoDark.svg', logoSvg(onDark))
write('assets/icons/logoLight.svg', logoSvg(onLight))
write('packages/gui_widgets/assets/images/velmoraLogoDark.svg', makerLogoSvg(onDark))
write('packages/gui_widgets/assets/images/velmoraLogoLight.svg', makerLogoSvg(onLight))
write('packages/gui_widgets/assets/images/cookie.svg', cookieSvg)
write('assets/icons/appIcon.svg', appIconSvg())
// Only the width is set, so the height follows the logo's proportions. The calls run one after
// another, and a failure leaves the later pictures unwritten.
await writePng('assets/logo/appDark.png', logoSvg(onDark), 592)
await writePng('assets/logo/appLight.png', logoSvg(onLight), 592)
await writePng('assets/logo/logo.png', appIconSvg(), 256)
await writePng('assets/icons/appIcon192.png', maskableIconSvg(), 192)
await writePng('assets/icons/appIcon512.png', maskableIconSvg(), 512)
