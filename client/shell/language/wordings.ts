/** The files of texts, and the language with which a page begins: before anybody is known, so that it need not wait. */
import { languages as filesOf } from 'virtual:texts'
import { getLanguage, setTexts } from '#client/core'
import { getDateLocale, getLanguageForTag, type LanguageKey } from '#shared/formats/languages'

export const lastLanguageKey = 'tavrik-language'

export const isTranslated = (language: string): boolean => Object.hasOwn(filesOf, language)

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

/** Texts come in the steps of the page: see `loading/areas.ts`. */
const steps = ['entrance', 'home', 'areas'] as const
export type TextStep = (typeof steps)[number]
/** How many of them a language comes with by now, and how many are shown. */
let wantedSteps = 1
let shownSteps = 0
/**
 * A published form, what lies beside signing in, and the menus of the desktop app have texts of their own, which come
 * before those of the areas.
 */
type Screen = 'form' | 'account' | 'desktop'
const openScreens = new Map<Screen, Promise<void>>()

/**
 * Answers with the function that shows them. A language without texts of its own reads English ones, with its own dates
 * and numbers.
 */
export async function loadWordings(language: LanguageKey, upTo: TextStep = 'entrance'): Promise<() => void> {
  wantedSteps = Math.max(wantedSteps, steps.indexOf(upTo) + 1)
  const files = filesOf[isTranslated(language) ? language : 'en'] as (typeof filesOf)[string]
  const loaded: Awaited<ReturnType<(typeof files)[TextStep]>>[] = []
  // Meanwhile another step may have come to be wanted.
  while (loaded.length < wantedSteps) {
    loaded.push(...(await Promise.all(steps.slice(loaded.length, wantedSteps).map(step => files[step]()))))
  }
  const loadedSteps = loaded.length
  if (loadedSteps < steps.length)
    loaded.push(...(await Promise.all([...openScreens.keys()].map(screen => files[screen]()))))
  const texts = Object.assign({}, ...loaded.map(file => file.texts))
  const english = Object.assign({}, ...loaded.map(file => file.english))
  return () => {
    shownSteps = loadedSteps
    document.documentElement.lang = getDateLocale(language)
    if (isTranslated(language)) setTexts(texts, language, english)
    else setTexts({}, language, texts)
  }
}

export function loadWordingsOf(screen: Screen): Promise<void> {
  const loading = openScreens.get(screen) ?? (shownSteps === steps.length ? Promise.resolve() : addOpenScreen())
  openScreens.set(screen, loading)
  loading.catch(() => openScreens.delete(screen))
  return loading
}
async function addOpenScreen(): Promise<void> {
  const language = getLanguageForTag(getLanguage())
  // Only then it is among those that are open.
  await null
  const show = await loadWordings(language)
  if (language === getLanguage()) show()
}

/** Adds a step's texts to the language that is shown. One that is chosen meanwhile brings its own. */
export async function loadMoreWordings(step: TextStep): Promise<void> {
  if (shownSteps > steps.indexOf(step)) return
  const language = getLanguageForTag(getLanguage())
  const show = await loadWordings(language, step)
  if (language === getLanguage()) show()
}
