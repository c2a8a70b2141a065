import { module } from '#client/core'
import { followLanguageOfLinks } from './language-of-links'
import { makeLanguageService } from './language-service'

export default module('tavrik.localization', { requires: ['mobrin.authentication'] })
  .factory(
    'TavrikLanguageService',
    ['AuthenticationService', 'LocalStorageService', 'TavrikStore'],
    makeLanguageService,
  )
  .run(['TavrikRouter', 'TavrikLanguageService'], ({ TavrikRouter, TavrikLanguageService }) =>
    followLanguageOfLinks(TavrikRouter, TavrikLanguageService),
  )
