/*
 * Lets withBackground work out the change from the present settings and the payload.
 */
import { withBackground } from '#shared/settings/settings-changes'
import { defineAction } from '../../action'
import { changeSettings } from '../settings'

export default defineAction('UPDATE_CURRENT_USER_BACKGROUND', call =>
  changeSettings(call, settings => withBackground(settings, call.payload)),
)
