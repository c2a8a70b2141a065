/*
 * Fetches the person's workspaces together with their lists and, once the answer is there, passes
 * them to takeWorkspaces within one write.
 */
import { takeWorkspaces } from '../storage/merge'
import { askUntilCurrent } from '../storage/overtaken'
import { defineKinds } from './kinds'

export default defineKinds({
  person: {
    workspaces: {
      times: ['accesses', 'workspaces', 'lists'],
      async update({ inMemoryDb, tavrikFetch }, write) {
        const workspaces = await askUntilCurrent(inMemoryDb, ['WORKSPACES_WITH_LISTS'], () => tavrikFetch('GET users/me/workspacesWithLists'))
        await write(step => takeWorkspaces(step, workspaces))
      },
    },
  },
})
