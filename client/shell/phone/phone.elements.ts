import { defineElements } from '../configuration/elements'

/** The page has a place for it on phones only. */
export default defineElements({
  'tavrik-mobile-accessory-bar': () => import('./accessory-bar').then(file => file.MobileAccessoryBar),
})
