import { defineElements } from '#client/shell'

const settingsElements = defineElements({
  'tavrik-base-app-settings': () => import('./app/base-app-settings').then(file => file.BaseAppSettings),
  'tavrik-select-theme': () => import('./appearance/select-theme').then(file => file.SelectTheme),
  'tavrik-navigation-sidebar-sync-indicator': () =>
    import('./synchronization/sync-indicator').then(file => file.SyncIndicator),
})
export default settingsElements

declare module '#client/shell' {
  interface Elements extends SettingsElements {}
}
type SettingsElements = typeof settingsElements
