import { defineElements } from '#client/shell'

const formElements = defineElements({
  'tavrik-form': () => import('./screens').then(file => file.screens.PublicForm()),
})
export default formElements

declare module '#client/shell' {
  interface Elements extends FormElements {}
}
type FormElements = typeof formElements
