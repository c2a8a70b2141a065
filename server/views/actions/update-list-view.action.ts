import { TavrikError } from '#shared/errors/errors'
import { changeViewSettings } from '#shared/views/map-nodes'
import { defineAction } from '../../action'
import { at, getOne, listViews } from '../shelves'
import { updateView } from '../views'

/** Each request adds to what is there. */
const mostNodes = 200_000

export default defineAction('UPDATE_LIST_VIEW', call => {
  const { identifiers, payload } = call
  const { nodePositions, branchColors, ...values } = payload
  const place = at(listViews, identifiers.listId)
  if (values.settings || nodePositions || branchColors) {
    const settings = changeViewSettings(getOne(call, place, identifiers.uuid).settings, payload)
    if (Object.keys(settings.nodePositions ?? {}).length > mostNodes)
      throw new TavrikError('API_VALIDATION_FAILED', `A map has at most ${mostNodes} nodes`)
    values.settings = settings
  }
  return updateView(call, place, identifiers.uuid, values)
})
