import { tavrikIsOnMobilePhone } from '#client/core'
import { defineElements } from '#client/shell'
import { FooterPlace, SidebarPlace } from './places-in-page'

export default defineElements({
  'tavrik-navigation-sidebar': async () => SidebarPlace,
  ...(tavrikIsOnMobilePhone && { 'tavrik-footer': async () => FooterPlace }),
})
