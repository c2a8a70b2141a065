import { defineElements } from '#client/shell'

const outlineElements = defineElements({
  'tavrik-outline': () => import('./outline').then(file => file.Outline),
})
export default outlineElements

declare module '#client/shell' {
  interface Elements extends OutlineElements {}
}
type OutlineElements = typeof outlineElements
