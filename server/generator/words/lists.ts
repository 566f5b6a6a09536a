import type { Language } from '@server/generator/words/language'
import { ar } from '@server/generator/words/languages/ar'
import { ca } from '@server/generator/words/languages/ca'
import { cs } from '@server/generator/words/languages/cs'
import { da } from '@server/generator/words/languages/da'
import { de } from '@server/generator/words/languages/de'
import { el } from '@server/generator/words/languages/el'
import { es } from '@server/generator/words/languages/es'
import { fi } from '@server/generator/words/languages/fi'
import { fr } from '@server/generator/words/languages/fr'
import { he } from '@server/generator/words/languages/he'
import { hi } from '@server/generator/words/languages/hi'
import { hr } from '@server/generator/words/languages/hr'
import { hu } from '@server/generator/words/languages/hu'
import { id } from '@server/generator/words/languages/id'
import { it } from '@server/generator/words/languages/it'
import { ja } from '@server/generator/words/languages/ja'
import { ko } from '@server/generator/words/languages/ko'
import { ms } from '@server/generator/words/languages/ms'
import { nl } from '@server/generator/words/languages/nl'
import { no } from '@server/generator/words/languages/no'
import { pl } from '@server/generator/words/languages/pl'
import { pt } from '@server/generator/words/languages/pt'
import { ro } from '@server/generator/words/languages/ro'
import { ru } from '@server/generator/words/languages/ru'
import { sk } from '@server/generator/words/languages/sk'
import { sv } from '@server/generator/words/languages/sv'
import { th } from '@server/generator/words/languages/th'
import { tr } from '@server/generator/words/languages/tr'
import { uk } from '@server/generator/words/languages/uk'
import { vi } from '@server/generator/words/languages/vi'
import { zh } from '@server/generator/words/languages/zh'

/** What people write, by the code of their language. */
export const lists = {
  ar,
  ca,
  cs,
  da,
  de,
  el,
  es,
  fi,
  fr,
  he,
  hi,
  hr,
  hu,
  id,
  it,
  ja,
  ko,
  ms,
  nl,
  no,
  pl,
  pt,
  ro,
  ru,
  sk,
  sv,
  th,
  tr,
  uk,
  vi,
  zh,
} satisfies Record<string, Language>
