import { defineTimes, rememberStamp } from './times'
import { readWorkspacesWithLists } from './workspaces'

const findStampOfWorkspaces = rememberStamp(({ database, caller }) => readWorkspacesWithLists(database, caller))

export default defineTimes({
  list({ database, id }) {
    const { listElements } = database
      .prepare('SELECT MAX(updated_at) AS listElements FROM elements WHERE listId = ?')
      .get(id) as { listElements: string }
    return { listElements }
  },
  person: call => ({ workspaces: findStampOfWorkspaces(call) }),
})
