import { defineElements } from '#client/shell'

export default defineElements({
  'tavrik-navigation-sidebar': () => import('./places-in-page').then(file => file.SidebarPlace),
  'tavrik-footer': () => import('./places-in-page').then(file => file.FooterPlace),
})
