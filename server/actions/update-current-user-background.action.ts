import { withBackground } from '#shared/settings-changes'
import { changeSettings } from '../accounts/settings'
import { defineAction } from '../action'

export default defineAction('UPDATE_CURRENT_USER_BACKGROUND', call => changeSettings(call, settings => withBackground(settings, call.payload)))
