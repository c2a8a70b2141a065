import { module } from '#client/core'
import type texts from '#localization/en/account.json'
import type textsOfScreens from '#localization/en/account.screens.json'
import { makeThirdPartyAuthenticationService } from './providers'

export default module('tavrik.auth.login').factory(
  'ThirdPartyAuthenticationService',
  ['TavrikUrlService', 'HttpService', 'Injector', 'LocalStorageService'],
  makeThirdPartyAuthenticationService,
)

declare module '#client/core' {
  interface Texts extends AccountTexts {}
}
type AccountTexts = typeof texts & typeof textsOfScreens
