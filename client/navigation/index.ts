/**
 * Where one is, and the ways elsewhere: the bar of each screen, the sidebar with its tree, and the footer of phones.
 */
export { NavigationBar, navigationBarRegions } from './bar/navigation-bar'
export type { NavigationCollapseService } from './collapse-service'
export type { NavigationDialogService } from './navigation-dialog-service'
export { showOrganization } from './show-organization'
export { LateButton, openSearch } from './sidebar/buttons'
export { LatePersonalViews, OrganizationButton } from './sidebar/content'
export { showStoppedRulesToast } from './stopped-rules-toast'
