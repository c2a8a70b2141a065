import { seesElement } from '#shared/lists/sees-element'
import { defineFileHolders, type FileHolder, findNamedIn, holderParts } from '../files/holder'
import { findRight, listTarget, permits } from '../rights/rights'
import { findRecord } from './records'

const lists: FileHolder<'LIST'> = {
  table: 'lists',
  openReader: from => (hold, broughtBy) => {
    const right = findRight(from, listTarget(hold.holderId))
    if (!right || hold.part !== holderParts.laid) return right !== undefined
    // It is in no entry that somebody could see who sees only some.
    const seesAll = !right.entryRestrictions && !right.elementRestrictions
    return permits(right, 'getListFiles') && (seesAll || (broughtBy !== null && broughtBy === from.caller.user?.id))
  },
  records: {
    resources: ['LIST'],
    findNamed: list => findNamedIn(list, { ids: ['imageId', 'coverImageId'], texts: ['settings', 'description'] }),
  },
}

const elements: FileHolder<'LIST_ELEMENT'> = {
  table: 'elements',
  openReader:
    from =>
    ({ holderId }) => {
      const element = findRecord(from.database, 'elements', holderId)
      const right = element && findRight(from, listTarget(element.listId))
      return (
        right !== undefined &&
        permits(right, 'getListElements') &&
        seesElement(right, element as typeof element & object)
      )
    },
  records: {
    resources: ['LIST_ELEMENT'],
    findNamed: element => findNamedIn(element, { texts: ['elementData', 'businessData', 'description'] }),
  },
}

export default defineFileHolders(...([lists, elements] as unknown as FileHolder[]))
