import { findWrongSettings } from '#contract/user-settings'
import { TavrikError } from '#shared/errors/errors'
import { applySettingsChange } from '#shared/settings/change-settings'
import { areWidgetChanges } from '#shared/views/changed-widgets'
import { defineAction } from '../../action'
import { changeSettings } from '../settings'

export default defineAction('UPDATE_CURRENT_USER_SETTINGS', ({ payload, ...call }) => {
  if (typeof payload !== 'object' || payload === null || Array.isArray(payload))
    throw new TavrikError('API_VALIDATION_FAILED', 'Settings are an object')
  if (!areWidgetChanges(payload.changedWidgets))
    throw new TavrikError('API_VALIDATION_FAILED', 'changedWidgets names no widgets')
  const wrong = findWrongSettings(payload)
  if (wrong.length)
    throw new TavrikError('API_VALIDATION_FAILED', `Not of the form of these settings: ${wrong.join(', ')}`)
  return changeSettings(call, stored => applySettingsChange(stored, payload))
})
