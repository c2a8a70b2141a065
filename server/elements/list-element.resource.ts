import { findRecords } from '../lists/records'
import { seesElement } from '../lists/restrictions'
import { findRight, listPlace } from '../lists/rights'
import { defineResource } from '../resource'

export default defineResource('LIST_ELEMENT', {
  read(from, { listId, uuid }) {
    const right = findRight(from, listPlace(listId))
    return right && findRecords(from.database, 'elements', 'uuid = ?', uuid).find(element => seesElement(right, element))
  },
})
