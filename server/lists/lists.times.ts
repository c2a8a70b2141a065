import type { Database } from '../runtime'
import type { Place } from './rights'
import { defineTimes, stampOf } from './times'
import { readWorkspacesWithLists } from './workspaces'

const findAccessTime = (database: Database, resourceType: Place['resourceType'], resourceId: number): string | null =>
  (
    database.prepare('SELECT MAX(updated_at) AS time FROM accesses WHERE resourceType = ? AND resourceId = ?').get(resourceType, resourceId) as {
      time: string | null
    }
  ).time

export default defineTimes({
  list({ database, id }) {
    const { listElements } = database.prepare('SELECT MAX(updated_at) AS listElements FROM elements WHERE listId = ?').get(id) as { listElements: string }
    return { listElements, listAccesses: findAccessTime(database, 'List', id) }
  },
  person: ({ database, user }) => ({ workspaces: stampOf(readWorkspacesWithLists(database, user.id)) }),
  workspace: ({ database, id }) => ({ accesses: findAccessTime(database, 'Workspace', id) }),
})
