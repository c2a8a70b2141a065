import { module } from '#client/core'
import { makeLanguageService } from './language-service'

export default module('tavrik.localization', { requires: ['mobrin.authentication'] })
  .factory(
    'TavrikLanguageService',
    ['AuthenticationService', 'LocalStorageService', 'TavrikStore'],
    makeLanguageService,
  )
  .run(['TavrikLanguageService'], ({ TavrikLanguageService }) => {
    // A link can name the language. It is taken out before the router reads the address.
    const address = new URL(location.href)
    const language = address.searchParams.get('lang')
    if (!language) return
    address.searchParams.delete('lang')
    history.replaceState(history.state, '', address)
    TavrikLanguageService.isReady()
      .then(() => TavrikLanguageService.chooseLanguage(language))
      .catch(() => {})
  })
