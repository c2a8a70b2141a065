import { neededRights } from '#contract/rights'
import { reasonToKeepElement } from '#shared/elements/reason-to-keep'
import { TavrikError } from '#shared/errors/errors'
import { defineAction } from '../../action'
import { isFieldWorkedOn } from '../../lists/left-to-others'
import { changeRecord, getRecord } from '../../lists/records'
import { getElementFor, readSeenElements } from '../elements'
import { archiveUnusedMirror } from '../mirrors'

const whyKept = {
  primary: 'Without it the entries of the list would have no titles',
  static: 'Every list has this field',
  stage: 'Without it nobody would know which tasks are done',
}

export default defineAction(
  'DEPRECATE_LIST_ELEMENT',
  call => {
    const { database, now, identifiers } = call
    const before = getElementFor(call, neededRights.DEPRECATE_LIST_ELEMENT, identifiers.listId, identifiers.uuid)
    const reason = reasonToKeepElement({ list: getRecord(database, 'lists', before.listId), element: before })
    if (reason) throw new TavrikError('NOT_ELIGIBLE', whyKept[reason])
    const isLeft = Boolean(before.deprecated_at) || isFieldWorkedOn(call, before)
    const deprecated_at = isLeft ? before.deprecated_at : now
    const after = changeRecord(database, 'elements', before.id, { updated_at: now, deprecated_at })
    const mirror = isLeft ? [] : archiveUnusedMirror(call, before)
    return {
      result: readSeenElements(call, identifiers.listId),
      changes: [{ resource: 'LIST_ELEMENT', before, after }, ...mirror],
    }
  },
  { onRepeat: call => readSeenElements(call, call.identifiers.listId) },
)
