/** The files of texts, and the language with which a page begins: before anybody is known, so that it need not wait. */
import { languages as files } from 'virtual:texts'
import { setTexts } from '#client/core'
import { getLanguageForTag, type LanguageKey } from '#shared/formats/languages'

export const lastLanguageKey = 'tavrik-language'

export const isTranslated = (language: string): boolean => Object.hasOwn(files, language)

/** The one in which this browser showed the app last, else the first that it asks for and that is there. */
export const chooseFirstLanguage = (): LanguageKey =>
  getLanguageForTag(findLastLanguage() ?? navigator.languages.find(tag => isTranslated(tag.slice(0, 2).toLowerCase())) ?? 'en')

function findLastLanguage(): string | null {
  try {
    return localStorage.getItem(lastLanguageKey)
  } catch {
    return null
  }
}

/** Answers with the step that shows them. A language without texts of its own reads English ones, with its own dates and numbers. */
export async function loadWordings(language: LanguageKey): Promise<() => void> {
  const { texts = {}, english = {} } = (await files[isTranslated(language) ? language : 'en']?.()) ?? {}
  return () => {
    document.documentElement.lang = language
    if (isTranslated(language)) setTexts(texts, language, english)
    else setTexts({}, language, texts)
  }
}
