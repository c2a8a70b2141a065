import { createUUID } from '#shared/utils/random'
import { defineAction } from '../../action'
import { copyMails } from '../../forms/mails-by'
import { at, getOne, listViews } from '../shelves'
import { createView } from '../views'

export default defineAction('COPY_LIST_VIEW', call => {
  const place = at(listViews, call.identifiers.listId)
  const original = getOne(call, place, call.identifiers.uuid)
  return createView(call, place, createUUID(), {
    ...original,
    name: call.payload.name ?? original.name,
    settings: copyMails(call.database, original),
    isPublic: false,
  })
})
