import { defineElements } from '#client/shell'

const formElements = defineElements({
  'tavrik-form': () => import('./run/public-form').then(file => file.PublicForm),
})
export default formElements

declare module '#client/shell' {
  interface Elements extends FormElements {}
}
type FormElements = typeof formElements
