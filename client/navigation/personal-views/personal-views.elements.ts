import { defineElements } from '#client/shell'

const elements = defineElements({
  'tavrik-navigation-personal-views': () => import('./personal-views').then(file => file.PersonalViews),
})
export default elements

declare module '#client/shell' {
  interface Elements extends PersonalViewElements {}
}
type PersonalViewElements = typeof elements
