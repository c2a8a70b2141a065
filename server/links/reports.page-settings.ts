import { definePageSettings } from '../page-settings'
import { outsideSettings } from './settings'

/** Without these, pages report nothing to anybody else. */
export default definePageSettings(runtime => {
  const { supportChat, supportPage, tracking } = outsideSettings(runtime)
  return {
    services: {
      ...(supportChat && { supportChat }),
      ...(supportPage && { supportPage }),
      ...(tracking && { tracking }),
    },
  }
})
