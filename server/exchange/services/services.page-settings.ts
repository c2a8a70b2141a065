import { definePageSettings } from '../../page-settings'
import { importServices } from './settings'

export default definePageSettings(runtime => {
  const { trello, asana, mstodo } = importServices(runtime)
  return {
    services: {
      ...(trello && { trello }),
      ...(asana && { asana: { address: asana.address } }),
      ...(mstodo && { mstodo: {} }),
    },
  }
})
