/*
 * Checks how the script of a text is recognised and which looks are offered for it, using the real
 * styles and fonts from the public folder. Each test starts with a new fake platform into which
 * the styles are written; the fonts are only looked up on disk.
 */
import { existsSync, readFileSync } from 'node:fs'
import { beforeEach, expect, test } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { type Script, sampleOf, scriptOf, writerOf } from '@/engine/text/scripts'
import { differentIn, loadTextStyles } from '@/gui_editor/text/textStyles'
import { changeLanguage } from '@/l10n/languages'
import { fakePlatform } from '@/platform/fake/fakePlatform'

const folder = 'packages/gui_editor/assets/text_overlay'

beforeEach(async () => {
  const platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  await platform.files.write(`${folder}/styles.json`, readFileSync(`public/${folder}/styles.json`))
})

test.each([
  ['Happy new year 🎉', null],
  ['С Новым годом', 'cyrillic'],
  ['2027: 新年快乐', 'chinese'],
  ['新年快樂', 'traditional'],
  ['明けましておめでとう', 'japanese'],
  ['새해 복 많이 받으세요', 'korean'],
])('%s is written in %s', (text, script) => {
  expect(scriptOf(text)).toBe(script)
})

test('signs that Chinese and Japanese share are Japanese in a Japanese app', () => {
  // These two signs alone fit both scripts, so the language passed along decides.
  expect(scriptOf('新年', 'ja')).toBe('japanese')
  expect(scriptOf('新年', 'en')).toBe('chinese')
})

test.each(Object.keys(sampleOf) as Script[])('%s has two dozen looks and their fonts', async (script) => {
  const offered = differentIn(script, await loadTextStyles())
  expect(offered.length).toBeGreaterThanOrEqual(24)
  expect(scriptOf(sampleOf[script])).toBe(script)
  // Each look needs its own family and, where writerOf names one, the font that writes the script.
  // The empty arrays standing for no such font vanish in the flattening.
  const fonts = offered.flatMap(({ name }) => [name, writerOf(script, name) ?? []]).flat()
  // Comparing the list with an empty one makes a failure name the missing fonts.
  expect(fonts.filter((name) => !existsSync(`public/${folder}/fonts/${name}.ttf`))).toEqual([])
})

test('coloured styles are named in the language of the app, fonts by their own names', async () => {
  await changeLanguage('de')
  const names = (await loadTextStyles()).map(({ displayName }) => displayName)
  expect(names).toEqual(expect.arrayContaining(['Bebas Neue', 'Wolke']))
  expect(names).not.toContain('Cloud')
  // The setup before each test does not reset the language, so it is set back here.
  await changeLanguage('en')
})
