import type { AllId } from '#contract/define'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { getElement } from '../elements/elements'
import { getId } from '../lists/records'
import type { ReadContext } from '../rights/rights'
import { type AnyCall, defineRoutes, type RouteCall } from '../routes'
import { openForReading, prepareList } from './answers'
import { heldLists } from './held-lists'
import { readSeen } from './visible-list'

type InList = ReadContext & { path: { listAllId: AllId } }
const listOf = ({ database, path }: InList) => ({ listId: getId(database, 'lists', path.listAllId) })

/** What an address names, as actions name it. */
function entryIn(call: InList, allId: AllId): { listId: number; uuid: string } {
  const { listId } = listOf(call)
  const isUuid = typeof allId === 'string' && allId.includes('-')
  return { listId, uuid: (!isUuid && heldLists(call.database).rows.findUuid(listId, allId)) || String(allId) }
}
const entryOf = (call: InList & { path: { entryAllId: AllId } }) => entryIn(call, call.path.entryAllId)
const newEntryOf = async (call: AnyCall & InList & { body: { uuid?: string } }) => ({
  listId: await prepareList(call, call.path.listAllId),
  uuid: call.body.uuid ?? createUUID(),
})

type Subentries = 'POST lists/:listAllId/entries/:parentEntryAllId/elements/:elementAllId/subentries'
function placeOfSubentries({ path, query, ...from }: RouteCall<Subentries | `${Subentries}-bulk`>) {
  const parent = entryIn({ path, ...from }, path.parentEntryAllId)
  const listElementUuid = getElement(from.database, parent.listId, path.elementAllId).uuid
  // In an address the first place is the text "null".
  const beforeAnchorUuid = query.beforeAnchorUuid === 'null' ? null : query.beforeAnchorUuid
  return { parent, place: { listElementUuid, beforeAnchorUuid } }
}

export default defineRoutes({
  'GET lists/:listAllId/entries/:entryAllId'(call) {
    openForReading(call, call.path.listAllId)
    const entry = readSeen(call, entryOf(call))
    if (!entry) throw new TavrikError('NOT_FOUND')
    return entry
  },

  'POST lists/:listAllId/entries': async call => call.act('CREATE_LIST_ENTRY', await newEntryOf(call), call.body),
  'POST lists/:listAllId/forms/:viewAllId/entries': async call =>
    call.act('SUBMIT_LIST_ENTRY_FORM', await newEntryOf(call), { entry: call.body, formViewId: call.path.viewAllId }),
  'POST lists/:listAllId/entries-bulk': call =>
    call.act('CREATE_LIST_ENTRIES_BULK', listOf(call), { entries: call.body }),
  'POST lists/:listAllId/entries/:parentEntryAllId/elements/:elementAllId/subentries'(call) {
    const { parent, place } = placeOfSubentries(call)
    return call.act('CREATE_SUBENTRY', parent, { subentry: call.body, ...place })
  },
  'POST lists/:listAllId/entries/:parentEntryAllId/elements/:elementAllId/subentries-bulk'(call) {
    const { parent, place } = placeOfSubentries(call)
    return call.act('CREATE_SUBENTRIES_BULK', parent, { subentryWrappers: call.body, ...place })
  },

  'PUT lists/:listAllId/entries/:entryAllId': call => call.act('UPDATE_LIST_ENTRY', entryOf(call), call.body),
  'PUT lists/:listAllId/entries/:entryAllId/checklists': call =>
    call.act('UPDATE_CHECKLISTS_OF_LIST_ENTRY', entryOf(call), call.body),
  async 'PUT lists/:listAllId/entries/:entryAllId/checklists/:checklistUuid/convert-to-subentries/:elementAllId'(call) {
    const entry = entryOf(call)
    const listElementUuid = getElement(call.database, entry.listId, call.path.elementAllId).uuid
    const payload = { checklistUuid: String(call.path.checklistUuid), listElementUuid }
    return { listEntry: await call.act('CONVERT_CHECKLIST_OF_LIST_ENTRY_TO_SUBENTRIES', entry, payload) }
  },
  'PUT lists/:listAllId/entries/:entryAllId/path': call =>
    call.act('UPDATE_PATH_OF_LIST_ENTRY', entryOf(call), call.body),
  'PUT lists/:listAllId/entries/:entryAllId/sort': call => call.act('REORDER_LIST_ENTRY', entryOf(call), call.body),
  'PUT lists/:listAllId/entries/:entryAllId/deprecate': call =>
    call.act('DEPRECATE_LIST_ENTRY', entryOf(call), call.body),
  'PUT lists/:listAllId/deprecated-entries/:entryAllId/restore': call =>
    call.act('RESTORE_LIST_ENTRY', entryOf(call), {}),
  'DELETE lists/:listAllId/deprecated-entries/:entryAllId': call => call.act('DELETE_LIST_ENTRY', entryOf(call), {}),

  'PUT lists/:listAllId/entries-bulk/deprecate': call => call.act('DEPRECATE_LIST_ENTRIES', listOf(call), call.body),
  'PUT lists/:listAllId/entries-bulk/restore': call => call.act('RESTORE_LIST_ENTRIES', listOf(call), call.body),
  'PUT lists/:listAllId/entries-bulk/delete': call => call.act('DELETE_LIST_ENTRIES', listOf(call), call.body),
  'PUT lists/:listAllId/entries-bulk/copy': call => call.act('COPY_LIST_ENTRIES', listOf(call), call.body),
  'PUT lists/:listAllId/entries-bulk/move': call => call.act('MOVE_LIST_ENTRIES_TO_LIST', listOf(call), call.body),
  'PUT lists/:listAllId/entries/sort': call => call.act('SAVE_VOLATILE_LIST_SORT_ORDER', listOf(call), call.body),
  'PUT lists/:listAllId/elements/:elementAllId/entries/filter/:bulkAction'(call) {
    const { act, body, database, path } = call
    const list = listOf(call)
    const listElementId = getElement(database, list.listId, path.elementAllId).id
    const values = { listEntryUuids: [], value: null, ...body, listElementId, bulkAction: String(path.bulkAction) }
    return act('BULK_ACTION_LIST_ENTRIES', list, values)
  },
  'PUT lists/:listAllId/dependencies/:dependencyElementAllId/dates/:dateElementAllId': ({ act, body, ...call }) => {
    const { dependencyElementAllId, dateElementAllId } = call.path
    return act('ADJUST_DATES_FOR_DEPENDENCIES', listOf(call), { ...body, dependencyElementAllId, dateElementAllId })
  },
})
