import type { AllId } from '#contract/define'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { getElement } from '../elements/elements'
import { getId } from '../lists/records'
import type { ReadContext } from '../rights/rights'
import { defineRoutes } from '../routes'
import { openForReading, prepareList } from './answers'
import { heldLists } from './held-lists'
import { readSeen } from './visible-list'

const listIdOf = ({ database }: ReadContext, { listAllId }: { listAllId: AllId }) => getId(database, 'lists', listAllId)

/** What an address names, as actions name it. */
function entryOf(from: ReadContext, path: { listAllId: AllId }, allId: AllId): { listId: number; uuid: string } {
  const listId = listIdOf(from, path)
  const isUuid = typeof allId === 'string' && allId.includes('-')
  return { listId, uuid: (!isUuid && heldLists(from.database).rows.findUuid(listId, allId)) || String(allId) }
}

/** In an address the first place is the text "null". */
const readAnchor = (uuid: string | undefined) => (uuid === 'null' ? null : uuid)

export default defineRoutes({
  'GET lists/:listAllId/entries/:entryAllId'(call) {
    openForReading(call, call.path.listAllId)
    const entry = readSeen(call, entryOf(call, call.path, call.path.entryAllId))
    if (!entry) throw new TavrikError('NOT_FOUND')
    return entry
  },

  'POST lists/:listAllId/entries': async ({ act, body, ...call }) =>
    act(
      'CREATE_LIST_ENTRY',
      { listId: await prepareList(call, call.path.listAllId), uuid: body.uuid ?? createUUID() },
      body,
    ),
  'POST lists/:listAllId/forms/:viewAllId/entries': async ({ act, body, ...call }) =>
    act(
      'SUBMIT_LIST_ENTRY_FORM',
      { listId: await prepareList(call, call.path.listAllId), uuid: body.uuid ?? createUUID() },
      { entry: body, formViewId: call.path.viewAllId },
    ),
  'POST lists/:listAllId/entries-bulk': ({ act, body, ...call }) =>
    act('CREATE_LIST_ENTRIES_BULK', { listId: listIdOf(call, call.path) }, { entries: body }),
  'POST lists/:listAllId/entries/:parentEntryAllId/elements/:elementAllId/subentries'({ act, body, ...call }) {
    const parent = entryOf(call, call.path, call.path.parentEntryAllId)
    const listElementUuid = getElement(call.database, parent.listId, call.path.elementAllId).uuid
    return act('CREATE_SUBENTRY', parent, {
      subentry: body,
      listElementUuid,
      beforeAnchorUuid: readAnchor(call.query.beforeAnchorUuid),
    })
  },
  'POST lists/:listAllId/entries/:parentEntryAllId/elements/:elementAllId/subentries-bulk'({ act, body, ...call }) {
    const parent = entryOf(call, call.path, call.path.parentEntryAllId)
    const listElementUuid = getElement(call.database, parent.listId, call.path.elementAllId).uuid
    return act('CREATE_SUBENTRIES_BULK', parent, {
      subentryWrappers: body,
      listElementUuid,
      beforeAnchorUuid: readAnchor(call.query.beforeAnchorUuid),
    })
  },

  'PUT lists/:listAllId/entries/:entryAllId': ({ act, body, ...call }) =>
    act('UPDATE_LIST_ENTRY', entryOf(call, call.path, call.path.entryAllId), body),
  'PUT lists/:listAllId/entries/:entryAllId/checklists': ({ act, body, ...call }) =>
    act('UPDATE_CHECKLISTS_OF_LIST_ENTRY', entryOf(call, call.path, call.path.entryAllId), body),
  async 'PUT lists/:listAllId/entries/:entryAllId/checklists/:checklistUuid/convert-to-subentries/:elementAllId'({
    act,
    ...call
  }) {
    const entry = entryOf(call, call.path, call.path.entryAllId)
    const listElementUuid = getElement(call.database, entry.listId, call.path.elementAllId).uuid
    const payload = { checklistUuid: String(call.path.checklistUuid), listElementUuid }
    return { listEntry: await act('CONVERT_CHECKLIST_OF_LIST_ENTRY_TO_SUBENTRIES', entry, payload) }
  },
  'PUT lists/:listAllId/entries/:entryAllId/path': ({ act, body, ...call }) =>
    act('UPDATE_PATH_OF_LIST_ENTRY', entryOf(call, call.path, call.path.entryAllId), body),
  'PUT lists/:listAllId/entries/:entryAllId/sort': ({ act, body, ...call }) =>
    act('REORDER_LIST_ENTRY', entryOf(call, call.path, call.path.entryAllId), body),
  'PUT lists/:listAllId/entries/:entryAllId/deprecate': ({ act, body, ...call }) =>
    act('DEPRECATE_LIST_ENTRY', entryOf(call, call.path, call.path.entryAllId), body),
  'PUT lists/:listAllId/deprecated-entries/:entryAllId/restore': ({ act, ...call }) =>
    act('RESTORE_LIST_ENTRY', entryOf(call, call.path, call.path.entryAllId), {}),
  'DELETE lists/:listAllId/deprecated-entries/:entryAllId': ({ act, ...call }) =>
    act('DELETE_LIST_ENTRY', entryOf(call, call.path, call.path.entryAllId), {}),

  'PUT lists/:listAllId/entries-bulk/deprecate': ({ act, body, ...call }) =>
    act('DEPRECATE_LIST_ENTRIES', { listId: listIdOf(call, call.path) }, body),
  'PUT lists/:listAllId/entries-bulk/restore': ({ act, body, ...call }) =>
    act('RESTORE_LIST_ENTRIES', { listId: listIdOf(call, call.path) }, body),
  'PUT lists/:listAllId/entries-bulk/delete': ({ act, body, ...call }) =>
    act('DELETE_LIST_ENTRIES', { listId: listIdOf(call, call.path) }, body),
  'PUT lists/:listAllId/entries-bulk/copy': ({ act, body, ...call }) =>
    act('COPY_LIST_ENTRIES', { listId: listIdOf(call, call.path) }, body),
  'PUT lists/:listAllId/entries-bulk/move': ({ act, body, ...call }) =>
    act('MOVE_LIST_ENTRIES_TO_LIST', { listId: listIdOf(call, call.path) }, body),
  'PUT lists/:listAllId/entries/sort': ({ act, body, ...call }) =>
    act('SAVE_VOLATILE_LIST_SORT_ORDER', { listId: listIdOf(call, call.path) }, body),
  'PUT lists/:listAllId/elements/:elementAllId/entries/filter/:bulkAction'({ act, body, ...call }) {
    const listId = listIdOf(call, call.path)
    const listElementId = getElement(call.database, listId, call.path.elementAllId).id
    return act(
      'BULK_ACTION_LIST_ENTRIES',
      { listId },
      { listEntryUuids: [], value: null, ...body, listElementId, bulkAction: String(call.path.bulkAction) },
    )
  },
  'PUT lists/:listAllId/dependencies/:dependencyElementAllId/dates/:dateElementAllId': ({ act, body, ...call }) => {
    const { dependencyElementAllId, dateElementAllId } = call.path
    return act(
      'ADJUST_DATES_FOR_DEPENDENCIES',
      { listId: listIdOf(call, call.path) },
      { ...body, dependencyElementAllId, dateElementAllId },
    )
  },
})
