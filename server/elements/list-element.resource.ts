import { seesElement } from '#shared/lists/sees-element'
import { findRecords } from '../lists/records'
import { defineResource } from '../resource'
import { findRight, listTarget } from '../rights/rights'

export default defineResource('LIST_ELEMENT', {
  read(from, { listId, uuid }) {
    const right = findRight(from, listTarget(listId))
    return (
      right && findRecords(from.database, 'elements', 'uuid = ?', uuid).find(element => seesElement(right, element))
    )
  },
})
