import { defineElements } from '#client/shell'

const homeScreen = () => import('./classic/home-screen').then(file => file.HomeScreen)

export default defineElements({
  'tavrik-home-screen': homeScreen,
  'tavrik-mobile-home-screen': homeScreen,
  'tavrik-workspace-state-explorer': () => import('./folder/folder-screen').then(file => file.FolderScreen),
})
