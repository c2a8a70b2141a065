import { module } from '#client/core'
import type texts from '#localization/en/organization.identity.json'
import { makeIdentityService } from './identity-service'

export default module('tavrik.user.settings', { requires: ['tavrik.auth.login'] }).factory(
  'OrganizationIdentityAndProvisioningService',
  ['ThirdPartyAuthenticationService', 'TavrikOrganizationService', 'globals'],
  makeIdentityService,
)

declare module '#client/core' {
  interface Texts extends IdentityTexts {}
}
type IdentityTexts = typeof texts
