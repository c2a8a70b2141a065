import { tavrikIsOnMobile } from '#client/core'
import { defineElements } from '../configuration/elements'

const elements = defineElements({
  ...(tavrikIsOnMobile && {
    'tavrik-mobile-accessory-bar': () => import('./accessory-bar').then(file => file.MobileAccessoryBar),
  }),
})
export default elements
