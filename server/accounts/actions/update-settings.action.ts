import { TavrikError } from '#shared/errors/errors'
import { mergeSettings } from '#shared/settings/chat-settings'
import { defineAction } from '../../action'
import { changeSettings } from '../settings'

export default defineAction('UPDATE_CURRENT_USER_SETTINGS', ({ payload, ...call }) => {
  if (typeof payload !== 'object' || payload === null || Array.isArray(payload))
    throw new TavrikError('API_VALIDATION_FAILED', 'Settings are an object')
  return changeSettings(call, stored => mergeSettings(stored, payload))
})
