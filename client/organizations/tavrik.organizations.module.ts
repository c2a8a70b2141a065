import { module } from '#client/core'
import type texts from '#localization/en/organizations.json'
import { makeAccessService } from './accesses/access-service'
import { creationPlacesNeeds, makeCreationPlacesService } from './places/creation-places-service'
import { makeSelectedOrganizationService, selectedOrganizationNeeds } from './selection/selected-organization-service'
import { makeOrganizationService, organizationNeeds } from './service/organization-service'

export default module('tavrik.organizations', { requires: ['tavrik.store', 'mobrin.authentication'] })
  .factory('AccessService', ['TavrikStore'], makeAccessService)
  .factory('TavrikOrganizationService', organizationNeeds, makeOrganizationService)
  .factory('SelectedOrganizationService', selectedOrganizationNeeds, makeSelectedOrganizationService)
  .factory('CreationPlacesService', creationPlacesNeeds, makeCreationPlacesService)
  // The first screen needs them: they are asked for together with the workspaces, not after it is drawn.
  .run(['TavrikOrganizationService'], () => {})

declare module '#client/core' {
  interface Texts extends OrganizationTexts {}
}
type OrganizationTexts = typeof texts
