import { defineResource } from '../resource'
import { findRecords } from './records'
import { seesElement } from './restrictions'
import { findRight, listPlace } from './rights'

export default defineResource('LIST_ELEMENT', {
  read(from, { listId, uuid }) {
    const right = findRight(from, listPlace(listId))
    return right && findRecords(from.database, 'elements', 'uuid = ?', uuid).find(element => seesElement(right, element))
  },
})
