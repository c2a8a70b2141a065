import { tavrikIsOnMobilePhone } from '#client/core'
import { defineElements } from '#client/shell'
import { FooterPlace, SidebarPlace } from './places-in-page'

/**
 * These two are small, and fetch the rest. Fetched themselves, they would come after the first screen and push it
 * aside.
 */
export default defineElements({
  'tavrik-navigation-sidebar': async () => SidebarPlace,
  ...(tavrikIsOnMobilePhone && { 'tavrik-footer': async () => FooterPlace }),
})
