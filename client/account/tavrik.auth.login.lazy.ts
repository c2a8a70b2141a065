import { module } from '#client/core'
import type texts from '#localization/en/account.json'
import { makeThirdPartyAuthenticationService } from './providers'

export default module('tavrik.auth.login').factory(
  'ThirdPartyAuthenticationService',
  ['TavrikUrlService', 'DesktopShell'],
  makeThirdPartyAuthenticationService,
)

declare module '#client/core' {
  interface Texts extends AccountTexts {}
}
type AccountTexts = typeof texts
