import { defineTimes, stampOf } from './times'
import { readWorkspacesWithLists } from './workspaces'

export default defineTimes({
  list({ database, id }) {
    const { listElements } = database
      .prepare('SELECT MAX(updated_at) AS listElements FROM elements WHERE listId = ?')
      .get(id) as { listElements: string }
    return { listElements }
  },
  person: ({ database, caller }) => ({ workspaces: stampOf(readWorkspacesWithLists(database, caller)) }),
})
