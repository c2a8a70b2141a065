import { defineStates } from '#client/shell'
import { personalStates } from '#contract/states'

export default defineStates(personalStates, {
  'inbox.notification': {
    onEnter: async context => (await import('./open-notification')).openNotification(context),
  },
})
