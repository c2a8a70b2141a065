import { takeWorkspaces } from '../storage/merge'
import { defineKinds } from './kinds'

export default defineKinds({
  person: {
    workspaces: {
      times: ['accesses', 'workspaces', 'lists'],
      async update({ tavrikFetch }, write) {
        const workspaces = await tavrikFetch('GET users/me/workspacesWithLists')
        await write(step => takeWorkspaces(step, workspaces))
      },
    },
  },
})
