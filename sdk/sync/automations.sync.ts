import { defineReplicas } from './replicas'

/** Their stamp is that of those that the person sees, so it follows their rights too. */
export default defineReplicas({
  person: { automations: { times: ['automations'], update: ({ command }) => command('syncAutomations', undefined) } },
})
