import { defineElements } from '#client/shell'

const homeScreen = () => import('./classic/home-screen').then(file => file.HomeScreen)

const homeElements = defineElements({
  'tavrik-home-screen': homeScreen,
  'tavrik-mobile-home-screen': () => import('./phone/phone-home-screen').then(file => file.PhoneHomeScreen),
  'tavrik-forms-home-screen': () => import('./forms/forms-home-screen').then(file => file.FormsHomeScreen),
  'tavrik-workspace-state-explorer': () => import('./folder/folder-screen').then(file => file.FolderScreen),
})
export default homeElements

declare module '#client/shell' {
  interface Elements extends HomeElements {}
}
type HomeElements = typeof homeElements
