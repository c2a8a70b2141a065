/** Each import is one write: all of it arrives, or nothing. */
import { groupBy } from 'es-toolkit'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { workspaceOf } from '../lists/changing'
import { requireRight, workspaceTarget } from '../rights/rights'
import { defineRoutes } from '../routes'
import { checkNewList, importSheet } from './import-csv'
import { importTasks, readWunderlist } from './import-wunderlist'
import { wordsFor } from './notation'
import { previewOf, readCsv } from './read-csv'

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
  /** Reads and writes nothing of the workspace, which may not be chosen yet. */
  'POST workspaces/:workspaceAllId/lists/import/csv/preview': async ({ body, user }) =>
    previewOf(
      await readCsv(body, user),
      body.name?.replace(/\.(csv|tsv|txt)$/i, '').trim() || wordsFor(user).importedList,
    ),

  async 'POST workspaces/:workspaceAllId/lists/import/csv'(call) {
    const { body, user } = call
    const values = checkNewList(body.list, workspaceOf(call).id)
    requireRight(call, workspaceTarget(values.workspaceId), 'createListsInWorkspace')
    const sheet = await readCsv(body, user)
    return { list: await call.write(step => importSheet({ ...call, ...step }, user.id, values, sheet)) }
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
