import { freshOnboarding } from '#shared/settings-changes'
import { changeSettings } from '../accounts/settings'
import { defineAction } from '../action'

export default defineAction('RESET_ONBOARDING', call => changeSettings(call, () => freshOnboarding))
