import { TavrikError } from '#shared/errors/errors'
import { defineAction } from '../../action'
import { changeRecord } from '../../lists/records'
import { getElementFor, readSeenElements } from '../elements'
import { archiveUnusedMirror } from '../mirrors'

export default defineAction(
  'DEPRECATE_LIST_ELEMENT',
  call => {
    const { database, now, identifiers } = call
    const before = getElementFor(call, 'deprecateListElements', identifiers.listId, identifiers.uuid)
    if (before.isPrimary)
      throw new TavrikError('NOT_ELIGIBLE', 'Without it the entries of the list would have no titles')
    const after = changeRecord(database, 'elements', before.id as number, {
      updated_at: now,
      deprecated_at: before.deprecated_at ?? now,
    })
    const mirror = before.deprecated_at ? [] : archiveUnusedMirror(call, before)
    return {
      result: readSeenElements(call, identifiers.listId),
      changes: [{ resource: 'LIST_ELEMENT', before, after }, ...mirror],
    }
  },
  { onRepeat: call => readSeenElements(call, call.identifiers.listId) },
)
