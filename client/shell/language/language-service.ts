/**
 * `TavrikLanguageService`: keeps the language of the page in step with the person's settings. Nothing is loaded anew
 * for that.
 */
import {
  getLanguage,
  keepTrying,
  type Needs,
  type Observable,
  ObservableValue,
  peek,
  type Stop,
  TavrikChangeCallbackMixin,
} from '#client/core'
import { getLanguageForTag, type LanguageKey, languages } from '#shared/formats/languages'
import { changeLanguage } from '#shared/settings/settings'
import { isTranslated, lastLanguageKey, loadWordings } from './wordings'

export type Language = (typeof languages)[LanguageKey]

export interface TavrikLanguageService {
  /** Those that have texts. */
  availableLanguages: readonly Language[]
  /** A drawing that reads it follows it. */
  getSelectedLanguage(): Language
  /** For this page only. Takes any language tag; of several calls the last one counts. */
  selectLanguage(languageKey: string): Promise<Language>
  /** As a person chooses: it is shown at once, and kept in their settings. */
  chooseLanguage(languageKey: string): Promise<void>
  onChange(callback: (language: Language) => void): Stop
  /** The person's language is shown, or could not be had. Never rejects. */
  isReady(): Promise<true>
  isReady$: Observable<boolean>
}

declare module '#client/core' {
  interface Services {
    TavrikLanguageService: TavrikLanguageService
  }
}

export function makeLanguageService({
  AuthenticationService,
  LocalStorageService,
  TavrikStore,
}: Needs<'AuthenticationService' | 'LocalStorageService' | 'TavrikStore'>): TavrikLanguageService {
  const { userSettings$, requestCurrentUser, updateUserSettings } = AuthenticationService
  const changes = TavrikChangeCallbackMixin<Language>()
  const getSelectedLanguage = () => languages[getLanguageForTag(getLanguage())]
  let wanted: LanguageKey | undefined

  async function selectLanguage(tag: string): Promise<Language> {
    const key = getLanguageForTag(tag)
    // It only words some answers: where it does not hear of it, the page is right all the same.
    if (wanted !== key) TavrikStore.setLanguage(key).catch(() => {})
    wanted = key
    if (key === getLanguage()) return languages[key]
    const show = await loadWordings(key).catch(error => {
      // The page stays as it is, and so do the answers.
      if (wanted === key) {
        wanted = getLanguageForTag(getLanguage())
        TavrikStore.setLanguage(wanted).catch(() => {})
      }
      throw error
    })
    if (wanted !== key || key === getLanguage()) return languages[key]
    show()
    LocalStorageService.setItem(lastLanguageKey, key)
    return changes.triggerChange(languages[key])
  }

  async function chooseLanguage(tag: string): Promise<void> {
    const former = getLanguage()
    // First the texts: a language that can't be fetched now is not kept either.
    const { key: language } = await selectLanguage(tag)
    const user = await requestCurrentUser()
    const stored = user?.settings ?? {}
    await updateUserSettings(changeLanguage(stored, stored.language ?? former, language, navigator.language))
  }

  const followLater = keepTrying(TavrikStore, () => selectLanguage(peek(userSettings$).language ?? getLanguage()))
  const follow = (language = getLanguage()) => selectLanguage(language).catch(followLater)
  const ready = requestCurrentUser().then(async () => {
    userSettings$.onChange(({ language }, before) => language !== before?.language && follow(language))
    await follow(userSettings$.getValue().language)
    return true as const
  })

  return {
    availableLanguages: Object.values(languages).filter(({ key }) => isTranslated(key)),
    getSelectedLanguage,
    selectLanguage,
    chooseLanguage,
    onChange: changes.onChange,
    isReady: () => ready,
    isReady$: ObservableValue.fromPromise<boolean>(ready, false).readOnly(),
  }
}
