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

/**
 * The language for a browser's language tag, however it is written ("pt-BR", "de_AT"). Of several ("sv,de;q=0.8") the
 * first that there is. English where there is none.
 */
export function getLanguageForTag(tags: string): LanguageKey {
  // Settings hold whatever somebody has sent.
  const primary = String(tags)
    .toLowerCase()
    .split(',')
    .map(tag => tag.trim().split(/[-_;]/)[0] ?? '')
  return (primary.find(key => Object.hasOwn(languages, key)) as LanguageKey | undefined) ?? 'en'
}

/** For `Intl`: "zh" alone would be written in simplified characters. */
export const getDateLocale = (tags: string): string => languages[getLanguageForTag(tags)].dateLocale
