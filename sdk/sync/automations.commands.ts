import { defineCommands } from '../interfaces'
import { takeAutomations } from '../storage/take-automations'
import { oneAtATime } from './one-at-a-time'

export default defineCommands(({ inMemoryDb, tavrikFetch }) => ({
  syncAutomations: oneAtATime(async () => {
    await inMemoryDb.initialLoad
    const token = inMemoryDb.getData().get('ACCESS_TOKEN', {})
    const answer = await tavrikFetch('GET users/me/automations')
    await inMemoryDb.update(step => step.get('ACCESS_TOKEN', {}) === token && takeAutomations(step, answer.automations))
    return answer
  }),
}))
