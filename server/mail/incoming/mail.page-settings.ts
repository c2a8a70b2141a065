import { definePageSettings } from '../../page-settings'
import { incomingMailSettings } from './settings'

export default definePageSettings(runtime => {
  const settings = incomingMailSettings(runtime)
  return settings ? { services: { incomingMail: { domain: settings.domain } } } : {}
})
