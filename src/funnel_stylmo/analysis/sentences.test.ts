/*
 * Checks that a share is written with two places and the decimal comma of German: 1.304 becomes
 * 1,30.
 */
import { expect, it } from 'vitest'
import { sentenceFor } from '@/funnel_stylmo/analysis/sentences'
import { activeLanguage, changeLanguage, textSetFor } from '@/l10n/languages'

it('writes a measured share as the language does', async () => {
  await changeLanguage('de')
  const texts = textSetFor('stylmo', activeLanguage.value)
  expect(sentenceFor(texts, { measure: 'length', value: 1.304, above: 2 })).toContain(' 1,30-mal ')
})
