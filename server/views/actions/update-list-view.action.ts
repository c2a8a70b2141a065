import { changeViewSettings } from '#shared/views/map-nodes'
import { defineAction } from '../../action'
import { at, getOne, listViews } from '../shelves'
import { updateView } from '../views'

export default defineAction('UPDATE_LIST_VIEW', call => {
  const { identifiers, payload } = call
  const { nodePositions, branchColors, ...values } = payload
  const place = at(listViews, identifiers.listId)
  if (values.settings || nodePositions || branchColors)
    values.settings = changeViewSettings(getOne(call, place, identifiers.uuid).settings, payload)
  return updateView(call, place, identifiers.uuid, values)
})
