/**
 * Writes entries anew that still show the old title of another one: those that were too many for the commit in which it
 * changed. Others have their turn between two steps, and a restart goes on where the last one ended.
 */
import { readAccount } from '../accounts/people'
import type { Database } from '../runtime'
import { defineWorker } from '../worker'
import { followFurther } from './follow-references'

interface Outdated {
  listId: number
  uuid: string
  userId: number | null
  followedTo: number
}

const forget = (database: Database, { listId, uuid }: Outdated) =>
  database.prepare('DELETE FROM outdatedReferences WHERE listId = ? AND uuid = ?').run(listId, uuid)

export default defineWorker({
  about: 'Titles in references',
  next: ({ database }, { others }) =>
    (
      database
        .prepare(
          `SELECT * FROM outdatedReferences WHERE listId || ' ' || uuid NOT IN (SELECT value FROM json_each(?)) LIMIT 1`,
        )
        .all(JSON.stringify(others)) as unknown as Outdated[]
    ).map(outdated => ({ key: `${outdated.listId} ${outdated.uuid}`, outdated })),
  async work({ outdated }, { runtime }) {
    const { database, writeAs } = runtime
    const { listId, uuid, userId, followedTo: afterId } = outdated
    const user = userId ? readAccount(database, userId) : undefined
    await writeAs({ user })(({ now }) => {
      const { changes, followedTo } = followFurther({ database, caller: { user }, now }, { listId, uuid }, afterId)
      if (followedTo)
        database
          .prepare('UPDATE outdatedReferences SET followedTo = ? WHERE listId = ? AND uuid = ?')
          .run(followedTo, listId, uuid)
      else forget(database, outdated)
      return { result: undefined, changes }
    })
  },
  /** They follow the next change of the title. */
  giveUp: ({ outdated }, { database, writeAs }) => writeAs({})(() => ({ result: forget(database, outdated) })),
})
