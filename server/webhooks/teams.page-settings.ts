import { outsideSettings } from '../links/settings'
import { definePageSettings } from '../page-settings'

export default definePageSettings(runtime => {
  const { teamsScript: scriptUrl } = outsideSettings(runtime)
  return { services: scriptUrl ? { msteams: { scriptUrl } } : {} }
})
