import { expect, test } from 'vitest'
import { applySettingsChange, undoOfChangedWidgets } from './change-settings'
import { joinSettingsChanges, type SettingsChange } from './chat-settings'

const widget = (uuid: string, title = uuid) => ({ uuid, type: 'stickyNote', title }) as never

test('of two windows that change home at once each keeps what was done there, also joined and taken back', () => {
  const usualWidgets = [widget('ring'), widget('chart')]
  const elsewhere = applySettingsChange({}, { changedWidgets: { ring: widget('ring', 'Progress') }, usualWidgets })
  const changes: SettingsChange[] = [
    { changedWidgets: { chart: null, note: widget('note') }, usualWidgets },
    { changedWidgets: { note: widget('note', 'Milk') } },
  ]
  const both = changes.reduce(applySettingsChange, elsewhere)
  expect(both).toEqual({ projectsDashboardWidgets: [widget('ring', 'Progress'), widget('note', 'Milk')] })
  const joined = joinSettingsChanges(...(changes as [SettingsChange, SettingsChange]))
  expect(applySettingsChange(elsewhere, joined)).toEqual(both)
  const back = applySettingsChange(both, undoOfChangedWidgets({}, joined) as SettingsChange)
  expect(back).toEqual({ projectsDashboardWidgets: [widget('ring', 'Progress'), widget('chart')] })
})
