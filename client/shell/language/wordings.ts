/** The files of texts, and the language with which a page begins: before anybody is known, so that it need not wait. */
import { languages as files } from 'virtual:texts'
import { getLanguage, setTexts } from '#client/core'
import { getLanguageForTag, type LanguageKey } from '#shared/formats/languages'

export const lastLanguageKey = 'tavrik-language'

export const isTranslated = (language: string): boolean => Object.hasOwn(files, language)

/** The one in which this browser showed the app last, else the first that it asks for and that is there. */
export const chooseFirstLanguage = (): LanguageKey =>
  getLanguageForTag(
    findLastLanguage() ?? navigator.languages.find(tag => isTranslated(tag.slice(0, 2).toLowerCase())) ?? 'en',
  )

function findLastLanguage(): string | null {
  try {
    return localStorage.getItem(lastLanguageKey)
  } catch {
    return null
  }
}

/** Until then a language comes with the texts of the entrance alone. */
let areAreasWanted = false

/**
 * Answers with the step that shows them. A language without texts of its own reads English ones, with its own dates and
 * numbers.
 */
export async function loadWordings(language: LanguageKey, withAreas = false): Promise<() => void> {
  areAreasWanted ||= withAreas
  const { entrance, areas } = files[isTranslated(language) ? language : 'en'] as (typeof files)[string]
  const [first, early] = await Promise.all([entrance(), areAreasWanted ? areas() : undefined])
  const second = early ?? (areAreasWanted ? await areas() : undefined)
  const texts = { ...first.texts, ...second?.texts }
  return () => {
    document.documentElement.lang = language
    if (isTranslated(language)) setTexts(texts, language, { ...first.english, ...second?.english })
    else setTexts({}, language, texts)
  }
}

/** Adds them to the language that is shown. One that is chosen meanwhile brings its own. */
export async function loadAreaWordings(): Promise<void> {
  if (areAreasWanted) return
  const language = getLanguageForTag(getLanguage())
  const show = await loadWordings(language, true)
  if (language === getLanguage()) show()
}
