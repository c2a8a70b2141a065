import { defineElements } from '#client/shell'

const settingsElements = defineElements({
  'tavrik-select-theme': () => import('./appearance/select-theme').then(file => file.SelectTheme),
})
export default settingsElements

declare module '#client/shell' {
  interface Elements extends SettingsElements {}
}
type SettingsElements = typeof settingsElements
