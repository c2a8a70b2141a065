import { defineElements } from '#client/shell'

const formulaElements = defineElements({
  'tavrik-formula-element-settings': () => import('./screens').then(file => file.screens.FormulaElementSettings()),
})
export default formulaElements

declare module '#client/shell' {
  interface Elements extends FormulaElements {}
}
type FormulaElements = typeof formulaElements
