/** Lists from CSV files. All of one arrives, or nothing. */
import type { AllId } from '#contract/define'
import { exchangeLimits } from '#contract/list-exchange'
import type { NamedPerson } from '#shared/exchange/people'
import { readPersons } from '../accesses/persons'
import { idsOf } from '../accesses/records'
import { columnOfAllId } from '../core/table'
import { findRight, findUserIds, permits, type ReadContext, requireRight, workspaceTarget } from '../rights/rights'
import { defineRoutes } from '../routes'
import { translatorFor } from '../texts'
import { getFolder } from './folder'
import { checkNewList, importSheet } from './import-csv'
import { previewOf } from './read-csv'
import { readSheet } from './sheet-reader'

/** Those who will see a new list there. Whoever may make none there learns of nobody. */
function findPeopleOf(from: ReadContext, workspaceAllId: AllId): NamedPerson[] | undefined {
  const { database } = from
  const [id] = idsOf(database, `SELECT id FROM workspaces WHERE ${columnOfAllId(workspaceAllId)} = ?`, workspaceAllId)
  const place = id === undefined ? undefined : workspaceTarget(id)
  if (!place || !permits(findRight(from, place), 'createListsInWorkspace')) return undefined
  return readPersons(database, findUserIds(database, place))
}

export default defineRoutes({
  /** Writes nothing. The workspace may not be chosen yet. */
  'POST workspaces/:workspaceAllId/lists/import/csv/preview': async ({ body, user, path, ...from }) =>
    previewOf(
      await readSheet({
        file: body,
        user,
        people: findPeopleOf(from, path.workspaceAllId),
        languages: from.request.headers.get('accept-language'),
        rows: exchangeLimits.previewRows,
      }),
      body.name?.replace(/\.(csv|tsv|txt)$/i, '').trim() || translatorFor(user)('FIRST_LISTS.IMPORTED'),
    ),

  async 'POST workspaces/:workspaceAllId/lists/import/csv'(call) {
    const { body, user } = call
    const values = checkNewList(body.list, await getFolder(call))
    requireRight(call, workspaceTarget(values.workspaceId), 'createListsInWorkspace')
    const sheet = await readSheet({
      file: body,
      user,
      people: findPeopleOf(call, values.workspaceId),
      languages: call.request.headers.get('accept-language'),
    })
    return { list: await importSheet(call, user, values, sheet) }
  },
})
