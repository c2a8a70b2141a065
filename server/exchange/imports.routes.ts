/** Of each import all arrives, or nothing. */
import { groupBy } from 'es-toolkit'
import type { AllId } from '#contract/define'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { type FindPeople, makePeopleFinder } from '#shared/exchange/people'
import { readPersons } from '../accesses/persons'
import { idsOf } from '../accesses/records'
import { columnOfAllId } from '../core/table'
import { workspaceOf } from '../lists/changing'
import { findRight, findUserIds, permits, type ReadContext, requireRight, workspaceTarget } from '../rights/rights'
import { defineRoutes, type RouteCall } from '../routes'
import { checkNewList, importSheet } from './import-csv'
import { importTasks, readWunderlist } from './import-wunderlist'
import { wordsFor } from './notation'
import { previewOf, readCsv } from './read-csv'

/** Those who will see a new list there. Whoever may make none there learns of nobody. */
function findPeopleOf(from: ReadContext, workspaceAllId: AllId): FindPeople | undefined {
  const { database } = from
  const [id] = idsOf(database, `SELECT id FROM workspaces WHERE ${columnOfAllId(workspaceAllId)} = ?`, workspaceAllId)
  const place = id === undefined ? undefined : workspaceTarget(id)
  if (!place || !permits(findRight(from, place), 'createListsInWorkspace')) return undefined
  return makePeopleFinder(readPersons(database, findUserIds(database, place)))
}

/**
 * These hand over a token only: the data would have to be fetched from the other service, with which this server is not
 * registered.
 */
const refuse =
  (service: string) =>
  ({ user }: { user: User }): never => {
    throw new TavrikError(
      'FEATURE_NOT_SUPPORTED_BY_APP',
      `No import from ${service}`,
      wordsFor(user).notConnected(service),
    )
  }

export default defineRoutes({
  /** Writes nothing. The workspace may not be chosen yet. */
  'POST workspaces/:workspaceAllId/lists/import/csv/preview': async ({ body, user, path, ...from }) =>
    previewOf(
      await readCsv(body, user, findPeopleOf(from, path.workspaceAllId)),
      body.name?.replace(/\.(csv|tsv|txt)$/i, '').trim() || wordsFor(user).importedList,
    ),

  async 'POST workspaces/:workspaceAllId/lists/import/csv'(call) {
    const { body, user } = call
    const values = checkNewList(body.list, workspaceOf(call).id)
    requireRight(call, workspaceTarget(values.workspaceId), 'createListsInWorkspace')
    const sheet = await readCsv(body, user, findPeopleOf(call, values.workspaceId))
    return { list: await importSheet(call as RouteCall, user.id, values, sheet) }
  },

  'POST workspaces/:workspaceAllId/lists/import/wunderlist'(call) {
    const given = readWunderlist(call.body.wunderlistData, call.user)
    return call.write(({ act }) => ({
      result: { lists: given.map(list => importTasks(call.database, act, workspaceOf(call).id, list)) },
    }))
  },
  'POST workspaces/import/wunderlist'({ database, body, user, write }) {
    const folders = Object.values(groupBy(readWunderlist(body.wunderlistData, user), ({ folder }) => `/${folder.path}`))
    return write(({ act }) => {
      const workspaces = folders.map(([first]) => act('CREATE_WORKSPACE', {}, { name: first?.folder.name as string }))
      const lists = folders.flatMap((given, place) =>
        given.map(list => importTasks(database, act, workspaces[place]?.id as number, list)),
      )
      return { result: { workspaces, lists } }
    })
  },

  'POST workspaces/:workspaceAllId/lists/import/trello': refuse('Trello'),
  'POST workspaces/:workspaceAllId/lists/import/asana': refuse('Asana'),
  'POST workspaces/:workspaceAllId/lists/import/mstodo': refuse('Microsoft To Do'),
  'POST workspaces/import/mstodo': refuse('Microsoft To Do'),
})
