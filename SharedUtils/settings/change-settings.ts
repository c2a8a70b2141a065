/**
 * A user's settings after a change. Each key replaces the stored one; chats and the widgets on home are changed one by one,
 * since a user has several windows and devices.
 */
import { changeWidgets, undoOfWidgetChanges } from '../views/changed-widgets'
import { mergeSettings, type SettingsChange } from './chat-settings'
import type { StoredSettings } from './settings'

export function applySettingsChange(
  stored: StoredSettings | undefined,
  { changedWidgets, usualWidgets, ...change }: SettingsChange,
): StoredSettings {
  const changed = mergeSettings(stored, change)
  if (!changedWidgets) return changed
  const before = changed.projectsDashboardWidgets ?? stored?.projectsDashboardWidgets ?? usualWidgets
  const widgets = changeWidgets(before, changedWidgets) as StoredSettings['projectsDashboardWidgets']
  return { ...changed, projectsDashboardWidgets: widgets }
}

/** Nothing where the change has none. */
export const undoOfChangedWidgets = (
  stored: StoredSettings | undefined,
  { changedWidgets, usualWidgets }: SettingsChange,
): SettingsChange | undefined =>
  changedWidgets && {
    changedWidgets: undoOfWidgetChanges(stored?.projectsDashboardWidgets ?? usualWidgets, changedWidgets),
  }
