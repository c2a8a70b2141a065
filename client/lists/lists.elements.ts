import { defineElements } from '#client/shell'

const startPage = () => import('./start-page').then(file => file.StartPage)

export default defineElements({
  'tavrik-home-screen': startPage,
  'tavrik-mobile-home-screen': startPage,
  'tavrik-workspace-state-explorer': startPage,
})
