import { defineElements } from '#client/shell'

const formulaElements = defineElements({
  'tavrik-formula-element-settings': () => import('./formula-settings').then(file => file.FormulaElementSettings),
})
export default formulaElements

declare module '#client/shell' {
  interface Elements extends FormulaElements {}
}
type FormulaElements = typeof formulaElements
