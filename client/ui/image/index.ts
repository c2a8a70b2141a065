export {
  getDefaultIconClassNamesForOrganization,
  getIconClassNamesForList,
  getIconClassNamesForListType,
  getIconClassNamesForOrganization,
  getIconClassNamesForWorkspace,
  getIconClassNamesForWorkspaceType,
  type IconOwner,
} from './default-icons'
export { type IconChange, IconSettings } from './icon-settings'
export { OrganizationTile } from './organization-tile'
export { Picture } from './picture'
export { ResourceIcon } from './resource-icon'
export { ResourceIconSettings } from './resource-icon-settings'
export type { SrcPool } from './src-pool'
export { storedImage } from './stored-image'
