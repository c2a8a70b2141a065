import { defineElements } from '#client/shell'

const documentElements = defineElements({
  'tavrik-document': () => import('./screens').then(file => file.screens.DocumentScreen()),
})
export default documentElements

declare module '#client/shell' {
  interface Elements extends DocumentElements {}
}
type DocumentElements = typeof documentElements
