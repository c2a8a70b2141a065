import { TavrikError } from '#shared/errors/errors'
import { isFormChange } from '#shared/forms/form-change'
import { controlsOf, type FormSettings } from '#shared/forms/pages'
import { changeView } from '#shared/views/change-view'
import { defineAction } from '../../action'
import { at, getToChange, listViews } from '../shelves'
import { updateView } from '../views'

/** Each request adds to what is there. */
const mostNodes = 200_000
const mostQuestions = 5000

export default defineAction('UPDATE_LIST_VIEW', call => {
  const { identifiers, payload } = call
  const { nodePositions, branchColors, formChange, ...values } = payload
  if (!isFormChange(formChange)) throw new TavrikError('API_VALIDATION_FAILED', 'formChange has no known form')
  const place = at(listViews, identifiers.listId)
  const tooLarge = () =>
    new TavrikError('API_VALIDATION_FAILED', `A form has at most ${mostQuestions} pages and questions`)
  // Beforehand too: putting so many in their places takes long.
  if (new Set(formChange?.edits.map(({ page, key }) => key ?? page)).size > mostQuestions) throw tooLarge()
  if (values.settings || nodePositions || branchColors || formChange) {
    const settings = changeView(getToChange(call, place, identifiers.uuid).settings, payload)
    if (Object.keys(settings.nodePositions ?? {}).length > mostNodes)
      throw new TavrikError('API_VALIDATION_FAILED', `A map has at most ${mostNodes} nodes`)
    const pages = formChange ? (settings as FormSettings).pages : []
    if ((pages ?? []).length + controlsOf(pages ?? []).length > mostQuestions) throw tooLarge()
    values.settings = settings
  }
  return updateView(call, place, identifiers.uuid, values)
})
