import { defineElements } from './elements'

const appElements = defineElements({
  'tavrik-install-app-banner': () => import('./install-app-banner').then(file => file.InstallAppBanner),
})
export default appElements

declare module '#client/shell' {
  interface Elements extends AppElements {}
}
type AppElements = typeof appElements
