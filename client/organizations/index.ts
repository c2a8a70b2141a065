/** Who may do what, as screens ask it; the person's organizations, and the one that they are looking at. */
export type { AccessService } from './accesses/access-service'
export type { CreationPlacesService, WorkspaceWithLists } from './places/creation-places-service'
export type { SelectedOrganizationService } from './selection/selected-organization-service'
export type { HeldOrganization } from './service/held-organizations'
export type { TavrikOrganizationService } from './service/organization-service'
