/** The languages of the interface. People's settings, the store and the files of texts name them by `key`. */

interface Language {
  readonly key: string
  /** In the language itself. */
  readonly name: string
  /** Writes dates, weekdays and durations. */
  readonly dateLocale: string
}

/** In the order in which people choose. */
export const languages = {
  de: { key: 'de', name: 'Deutsch', dateLocale: 'de' },
  en: { key: 'en', name: 'English', dateLocale: 'en' },
  es: { key: 'es', name: 'Español', dateLocale: 'es' },
  fr: { key: 'fr', name: 'Français', dateLocale: 'fr' },
  it: { key: 'it', name: 'Italiano', dateLocale: 'it' },
  ko: { key: 'ko', name: '한국어', dateLocale: 'ko' },
  pt: { key: 'pt', name: 'Português', dateLocale: 'pt' },
  ru: { key: 'ru', name: 'Русский', dateLocale: 'ru' },
  zh: { key: 'zh', name: '繁體中文', dateLocale: 'zh-Hant' },
  ja: { key: 'ja', name: '日本語', dateLocale: 'ja' },
} as const satisfies Record<string, Language>
export type LanguageKey = keyof typeof languages

/** Shows the keys of the texts in place, for translators. Offered in builds for development only. */
export const translateInContextLanguage = { key: 'zu', name: 'Translate in context' } as const

/** The language for a browser's language tag, however it is written ("pt-BR", "de_AT"). English where there is none. */
export function getLanguageForTag(tag: string): LanguageKey {
  const [primary = ''] = tag.toLowerCase().split(/[-_]/)
  return Object.hasOwn(languages, primary) ? (primary as LanguageKey) : 'en'
}
