export { SelectTheme } from './select-theme'
