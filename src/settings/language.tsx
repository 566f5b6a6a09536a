/*
 * Shows a sheet of languages by their own names and switches the app to the one that is tapped.
 * The texts are loaded first; only when that worked and the choice is still the active one are the
 * event logged, the code stored and the device's field updated. The picker itself changes no
 * language and only closes with a code.
 */
import { useEffect, useRef } from 'react'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { userPreferences } from '@/app/storage/timedPrefsCache'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { showSheet } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { activeLanguage, changeLanguage, completeLanguages, type LanguageCode, languageOf } from '@/l10n/languages'
import { textsOf, useTexts } from '@/l10n/useTexts'
import { persistDeviceField } from '@/messaging/deviceFields'
import { useValue } from '@/platform/notifier'
import styles from '@/settings/language.module.css'

/** Each language in its own words. */
export const languageNames: { readonly [code in LanguageCode]: string } = {
  ar: 'العربية',
  ca: 'Català',
  cs: 'Čeština',
  da: 'Dansk',
  de: 'Deutsch',
  el: 'Ελληνικά',
  en: 'English',
  es: 'Español',
  fi: 'Suomi',
  fr: 'Français',
  he: 'עברית',
  hi: 'हिन्दी',
  hr: 'Hrvatski',
  hu: 'Magyar',
  id: 'Bahasa Indonesia',
  it: 'Italiano',
  ja: '日本語',
  ko: '한국어',
  ms: 'Bahasa Melayu',
  nl: 'Nederlands',
  no: 'Norsk',
  pl: 'Polski',
  pt: 'Português',
  ro: 'Română',
  ru: 'Русский',
  sk: 'Slovenčina',
  sv: 'Svenska',
  th: 'ไทย',
  tr: 'Türkçe',
  uk: 'Українська',
  vi: 'Tiếng Việt',
  zh: '中文',
  zh_Hans: '简体中文',
  zh_Hant: '繁體中文',
}

/** Lets a person choose a language and shows the whole app in it. */
export async function chooseAppLanguage(): Promise<void> {
  const code = await showSheet<LanguageCode>(<LanguagePicker />, 'language')
  // Nothing was tapped, so the language and what is stored stay as they are.
  if (!code) return
  try {
    await changeLanguage(code)
  } catch (error) {
    // Nothing has been stored for the new code at this point, so a failed load leaves the earlier
    // choice in place.
    logWarning(`The texts of "${code}" could not be loaded`, error)
    void showMessageBar(textsOf('common').noInternetConnection)
    return
  }
  // Another one was chosen while its texts were on their way.
  if (activeLanguage.value !== code) return
  // If Arabic is still loading when German is chosen and becomes active, the call for Arabic ends
  // above and only "de" gets this far.
  logAnalyticsEvent('set_lang_change', { language: languageOf(code) })
  await userPreferences().writeStored('selectedLocale', code)
  // Notices from the backend come in this language.
  void persistDeviceField('language', code)
}

function LanguagePicker() {
  const texts = useTexts('common')
  const close = useClose<string>()
  const current = useValue(activeLanguage)
  const chosen = useRef<HTMLButtonElement>(null)
  // The active language is listed even if it is not among the complete ones, so that there is a
  // marked row to scroll to.
  const offered = Object.entries(languageNames).filter(([code]) => code === current || completeLanguages.includes(code))
  useEffect(() => {
    chosen.current?.scrollIntoView({ block: 'center' })
    // The focus must not scroll on its own, or it could undo the centring done just before.
    chosen.current?.focus({ preventScroll: true })
  }, [])
  // A code such as zh_Hans becomes zh-Hans for the lang attribute, which expects hyphens.
  return (
    <div className={styles.picker}>
      <h2 className="textStyle06">{texts.language}</h2>
      <ul>
        {offered.map(([code, name]) => (
          <li key={code}>
            <button
              type="button"
              ref={code === current ? chosen : null}
              aria-current={code === current || undefined}
              lang={code.replace('_', '-')}
              onClick={() => close(code)}
            >
              <span>{name}</span>
              {code === current && <AppIcon icon="apply" size={20} label="" />}
            </button>
          </li>
        ))}
      </ul>
    </div>
  )
}
