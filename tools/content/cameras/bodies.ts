import type { CameraId } from '@/engine/looks/camera/cameras'
import { block, cameraSvg, dot, flash, knob, leather, lens, metal, reel, stripe, window } from './kit'

const text = (x: number, y: number, size: number, color: string, words: string) =>
  `<text x="${x}" y="${y}" font-size="${size}" fill="${color}" font-family="Lexend, sans-serif" font-weight="600" letter-spacing="1.5">${words}</text>`

/** What the cameras look like: each has an outline and a colour of its own, which still tell it apart in a small tile. */
export const bodies: Readonly<Record<CameraId, () => string>> = {
  // Tan leather and silver: a holiday of 1974.
  'meridian-35': () =>
    cameraSvg(
      knob(62, 96, 44, 22) +
        knob(286, 94, 54, 24) +
        dot(262, 108, 11, '#d8dade') +
        metal([28, 112, 344, 62], '#d3d5d9', 20) +
        leather([28, 166, 344, 118], '#b1702f', 6) +
        metal([28, 276, 344, 38], '#c4c7cc', 16) +
        window([176, 126, 48, 28]) +
        window([58, 128, 34, 22], '#d9b04a') +
        lens(200, 222, 78, { glass: '#c98a3c' }),
    ),
  // A mirror camera with its prism: black, silver, a long lens.
  'silverline-sl': () =>
    cameraSvg(
      knob(52, 106, 56, 26) +
        knob(292, 108, 50, 24) +
        `<path d="M128,132L156,74Q160,66 170,66H230Q240,66 244,74L272,132Z" fill="#dcdee2"/><path d="M128,132L156,74Q160,66 170,66H200V132Z" fill="#fff" opacity=".35"/>` +
        metal([26, 124, 348, 54], '#d5d7db', 14) +
        leather([26, 172, 348, 110], '#26272b', 5) +
        metal([26, 274, 348, 40], '#c8cace', 14) +
        dot(322, 204, 9, '#e4e6ea') +
        lens(200, 214, 96, { barrel: '#2b2c31', ring: '#101114', glass: '#7b86a8' }),
      324,
    ),
  // Low and wide, dark green, with two windows.
  'voyager-rf': () =>
    cameraSvg(
      knob(48, 118, 40, 20, '#8d8f94') +
        knob(250, 114, 40, 24, '#8d8f94') +
        knob(306, 112, 46, 26, '#8d8f94') +
        block([16, 132, 368, 56], '#34363b', 26) +
        leather([16, 180, 368, 104], '#24543c', 8) +
        block([16, 276, 368, 34], '#303237', 16) +
        window([52, 146, 54, 30], '#7fc0a0') +
        window([170, 148, 30, 24], '#e0c070') +
        window([292, 148, 38, 26], '#7fc0a0') +
        lens(206, 228, 62, { barrel: '#d9dade', glass: '#3f9a74' }),
      318,
    ),
  // Two lenses above each other, and one looks in from above.
  'aperture-six': () =>
    cameraSvg(
      `<path d="M110,92L96,30Q95,24 102,24H298Q305,24 304,30L290,92Z" fill="#3a3b40"/><path d="M124,88L114,40H286L276,88Z" fill="#17181b"/>` +
        metal([96, 84, 208, 22], '#d9dbdf', 6) +
        leather([96, 102, 208, 250], '#efe7d8', 8) +
        metal([96, 344, 208, 22], '#c9ccd1', 8) +
        knob(302, 168, 28, 56) +
        knob(70, 130, 28, 36) +
        lens(200, 164, 50, { barrel: '#d5d7db', glass: '#a9b6c8', marks: false }) +
        lens(200, 276, 64, { glass: '#8d9bd0' }),
      368,
    ),
  // Cardboard with a waving band: bought at the till, gone after the party.
  'snapline-200': () =>
    cameraSvg(
      block([34, 112, 332, 196], '#f4c21b', 12) +
        `<path d="M34,214C100,180 150,262 226,236S330,190 366,214V296Q366,308 354,308H46Q34,308 34,296Z" fill="#17824a"/>` +
        stripe('M34,210C100,176 150,258 226,232S330,186 366,210', '#ffffff', 9) +
        flash([52, 130, 84, 46]) +
        window([244, 130, 42, 30]) +
        block([300, 100, 40, 14], '#2b2d31', 6) +
        lens(206, 212, 46, { barrel: '#202226', glass: '#4a9f62', marks: false }) +
        text(262, 290, 24, '#fff', '27'),
      318,
    ),
  // Brick-red plastic of the seventies, with its cover pushed aside.
  'compact-nine': () =>
    cameraSvg(
      block([26, 118, 348, 186], '#c25a33', 34) +
        block([26, 118, 226, 186], '#7c3420', 34) +
        flash([286, 138, 62, 36], 4) +
        window([184, 140, 44, 26], '#9aa6b4') +
        lens(174, 226, 60, { barrel: '#2e3035', glass: '#6b74a6' }) +
        stripe('M262,226H366', '#5d2416', 7) +
        stripe('M262,240H366', '#f0a03a', 7) +
        stripe('M262,254H366', '#f2dc9a', 7) +
        dot(322, 116, 12, '#d94a35'),
      314,
    ),
  // Turquoise plastic with a cube that flashes four times.
  'flash-square': () =>
    cameraSvg(
      flash([226, 48, 66, 56], 5) +
        `<path d="M259,44V108M222,76H296" stroke="#6d7f8f" stroke-width="3" opacity=".55"/>` +
        block([236, 104, 46, 18], '#2f3136', 5) +
        block([44, 118, 312, 194], '#27b3a8', 18) +
        block([44, 118, 312, 42], '#f5efe0', 16) +
        window([102, 126, 58, 26]) +
        lens(200, 236, 64, { barrel: '#f5efe0', ring: '#1d2426', glass: '#3f8fd0', marks: false }) +
        dot(322, 190, 11, '#ef6a4c'),
      322,
    ),
  // White, with a slope, and the picture comes out below.
  'polaris-mini': () =>
    cameraSvg(
      `<path d="M122,292H278V384H122Z" fill="#faf7ef"/><path d="M134,292H266V356H134Z" fill="#4a5d70"/><path d="M134,356V338L172,312L206,340L228,324L266,350V356Z" fill="#d9a05b"/>` +
        `<path d="M76,128L98,52Q102,40 114,40H286Q298,40 302,52L324,128Z" fill="#e9e4d8"/><path d="M76,128L98,52Q102,40 114,40H200V128Z" fill="#fff" opacity=".5"/>` +
        flash([122, 62, 70, 42]) +
        window([232, 62, 44, 36]) +
        block([52, 122, 296, 146], '#f4f0e6', 20) +
        lens(200, 196, 56, { barrel: '#2a2b30', glass: '#5d7fc0' }) +
        dot(90, 160, 13, '#e4573d') +
        block([60, 262, 280, 40], '#2c2d32', 12) +
        `<path d="M112,284H288" stroke="#000" stroke-width="7"/>`,
      306,
    ),
  // Small and silver, with the first blue light of the new century.
  'g-series-7x': () =>
    cameraSvg(
      metal([48, 126, 304, 180], '#b7c3d4', 26) +
        `<path d="M48,250H352V280Q352,306 326,306H74Q48,306 48,280Z" fill="#4668b8" opacity=".8"/>` +
        flash([74, 146, 58, 26], 4) +
        window([160, 146, 34, 22]) +
        lens(242, 214, 72, { barrel: '#e5e9ef', ring: '#20242c', glass: '#6a55d8', marks: false }) +
        block([76, 114, 52, 14], '#8d99aa', 6) +
        dot(94, 214, 9, '#59a9ff') +
        text(68, 288, 20, '#fff', '2.0'),
      318,
    ),
  // Violet metal beside lime: nothing about it is right, and so it stays.
  'rx-compact-one': () =>
    cameraSvg(
      block([34, 122, 332, 186], '#7a3fb0', 44) +
        `<path d="M232,122H322Q366,122 366,166V264Q366,308 322,308H176Z" fill="#b9d62c"/><path d="M232,122H322Q366,122 366,166V176H216Z" fill="#fff" opacity=".22"/>` +
        window([76, 146, 52, 26], '#b9d62c') +
        flash([272, 146, 58, 28]) +
        lens(196, 224, 66, { barrel: '#ececf2', glass: '#c0d030' }) +
        block([86, 110, 56, 14], '#4d2575', 6),
      318,
    ),
  // Rose leather, and a dial for each of its wishes.
  'fx-retro-100': () =>
    cameraSvg(
      knob(52, 92, 58, 28, '#d9c9cc') +
        knob(246, 96, 40, 24, '#d9c9cc') +
        knob(296, 88, 52, 32, '#d9c9cc') +
        metal([26, 116, 348, 58], '#ddd3d5', 16) +
        leather([26, 168, 348, 114], '#d77f93', 6) +
        metal([26, 274, 348, 38], '#d0c6c8', 14) +
        window([44, 130, 62, 32], '#e8a3b4') +
        dot(338, 146, 9, '#fff4f5') +
        lens(222, 222, 74, { barrel: '#efe8e9', glass: '#d0708c' }),
      320,
    ),
  // Slim and black: nobody on the street looks up.
  'gr-street': () =>
    cameraSvg(
      block([22, 142, 356, 150], '#4a4d55', 22) +
        leather([22, 158, 92, 118], '#212227', 14) +
        block([44, 130, 60, 14], '#3d3f45', 6) +
        dot(132, 138, 8, '#d9dbe0') +
        flash([290, 160, 52, 20], 3) +
        lens(230, 218, 64, { barrel: '#3a3c42', ring: '#0e0f11', glass: '#6f7c94' }) +
        stripe('M166,218A64,64 0 1 1 294,218A64,64 0 1 1 166,218', '#dfe1e6', 4),
      302,
    ),
  // Seen from its side: lens, belt for the hand, finder.
  'handycam-retro': () =>
    cameraSvg(
      block([92, 130, 226, 148], '#4a76b0', 24) +
        block([112, 96, 180, 42], '#5d6169', 14) +
        block([292, 100, 76, 46], '#34363c', 12) +
        block([354, 108, 22, 32], '#17181b', 8) +
        block([30, 142, 78, 104], '#3c3f46', 16) +
        block([18, 152, 24, 84], '#1b1c20', 10) +
        leather([134, 168, 160, 74], '#2b2d33', 30) +
        stripe('M138,182Q214,150 290,182', '#0f1013', 4) +
        dot(318, 176, 11, '#e4483c') +
        text(132, 124, 17, '#e9ebef', '12×') +
        block([126, 276, 148, 18], '#4a4d54', 8),
      304,
    ),
  // A grip like a pistol's, a crank, and eight millimetres of summer.
  'cine-eight': () =>
    cameraSvg(
      `<path d="M186,232H256L246,360Q245,370 235,370H203Q193,370 192,360Z" fill="#2a2b2f"/><path d="M194,240H214L210,366H203Q195,366 194,358Z" fill="#fff" opacity=".1"/>` +
        block([112, 84, 218, 158], '#ddd0b4', 20) +
        block([112, 84, 218, 44], '#33353a', 18) +
        block([326, 96, 44, 38], '#1e1f23', 10) +
        reel(240, 184, 46, '#b9ab8c') +
        block([48, 120, 72, 96], '#3a3c42', 10) +
        block([28, 130, 26, 76], '#17181b', 8) +
        stripe('M60,124V212M78,124V212M96,124V212', '#5a5d64', 4) +
        dot(150, 212, 10, '#d5472f') +
        block([178, 250, 18, 30], '#d5472f', 6),
      374,
    ),
  // Carried on the shoulder, with a microphone in front and a wave on its side.
  'vhs-wave': () =>
    cameraSvg(
      block([96, 62, 132, 22], '#44474f', 11) +
        block([84, 66, 40, 14], '#9a9ea8', 7) +
        stripe('M180,84V112', '#2b2d32', 12) +
        block([66, 110, 308, 150], '#7d828f', 14) +
        block([186, 128, 172, 92], '#23252a', 8) +
        stripe('M190,190C214,160 236,220 262,190S310,160 354,190', '#ff4f8b', 8) +
        stripe('M190,204C214,174 236,234 262,204S310,174 354,204', '#39c5e6', 8) +
        block([22, 126, 62, 104], '#3b3e46', 14) +
        block([12, 138, 22, 80], '#0d0e10', 8) +
        stripe('M40,130V226M56,130V226', '#3e4149', 4) +
        block([106, 138, 60, 40], '#17181b', 8) +
        dot(120, 204, 10, '#ef4136') +
        `<path d="M210,258H340Q330,300 290,300H250Q220,300 210,258Z" fill="#222429"/>`,
      312,
    ),
  // Two rolls above, a hood in front: somebody calls for silence.
  'cinema-pro': () =>
    cameraSvg(
      reel(178, 92, 68, '#a6a9b1') +
        reel(300, 104, 58, '#a6a9b1') +
        block([112, 158, 234, 116], '#5b2230', 10) +
        metal([112, 158, 234, 14], '#8d9097', 5) +
        block([342, 178, 40, 42], '#141518', 8) +
        block([66, 176, 54, 84], '#3a3c42', 8) +
        `<path d="M70,172V264L20,292V144Z" fill="#33353b"/><path d="M20,144L70,172V186L20,162Z" fill="#fff" opacity=".16"/>` +
        dot(318, 198, 9, '#f0b03a') +
        block([150, 190, 110, 60], '#1a1b1f', 6) +
        stripe('M160,206H250M160,220H236M160,234H246', '#5d616b', 4) +
        `<path d="M200,272H258L300,372H278L236,290H222L180,372H158Z" fill="#6d7079"/>`,
      376,
    ),
}
