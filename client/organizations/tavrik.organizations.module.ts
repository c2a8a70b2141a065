import { module } from '#client/core'
import type texts from '#localization/en/organizations.json'
import { makeAccessService } from './accesses/access-service'
import { makeSelectedOrganizationService, selectedOrganizationNeeds } from './selection/selected-organization-service'
import { makeOrganizationService, organizationNeeds } from './service/organization-service'

export default module('tavrik.organizations')
  .factory('AccessService', ['TavrikStore'], makeAccessService)
  .factory('TavrikOrganizationService', organizationNeeds, makeOrganizationService)
  .factory('SelectedOrganizationService', selectedOrganizationNeeds, makeSelectedOrganizationService)

declare module '#client/core' {
  interface Texts extends OrganizationTexts {}
}
type OrganizationTexts = typeof texts
