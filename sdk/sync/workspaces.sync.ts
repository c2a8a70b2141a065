/*
 * Asks for the person's workspaces with their lists through askUntilCurrent, then hands the answer
 * to takeWorkspaces in a single write; a rejected request writes nothing.
 */
import { takeWorkspaces } from '../storage/merge'
import { askUntilCurrent } from '../storage/overtaken'
import { defineReplicas } from './replicas'

export default defineReplicas({
  person: {
    workspaces: {
      times: ['accesses', 'workspaces', 'lists'],
      async update({ inMemoryDb, tavrikFetch }, write) {
        const workspaces = await askUntilCurrent(inMemoryDb, ['WORKSPACES_WITH_LISTS'], () =>
          tavrikFetch('GET users/me/workspacesWithLists'),
        )
        await write(step => takeWorkspaces(step, workspaces))
      },
    },
  },
})
