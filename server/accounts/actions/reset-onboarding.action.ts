/*
 * Has changeSettings apply the shared fresh onboarding, whatever the settings held before.
 */
import { freshOnboarding } from '#shared/settings/settings-changes'
import { defineAction } from '../../action'
import { changeSettings } from '../settings'

export default defineAction('RESET_ONBOARDING', call => changeSettings(call, () => freshOnboarding))
