import { isEqual } from 'es-toolkit'
import { TavrikError } from '#shared/errors/errors'
import { isFormChange } from '#shared/forms/form-change'
import type { FormSettings } from '#shared/forms/pages'
import { countPagesAndControls, maxPagesAndControls } from '#shared/forms/stored'
import { viewTypes } from '#shared/views/view-types'
import { defineAction } from '../../action'
import { rememberQuestions } from '../../forms/public-forms'
import { at, getToChange, listViews } from '../shelves'
import { requireReadScopeToMail, takeForm, updateView } from '../views'

/** Each request adds to what is there. */
const maxNodes = 200_000

export default defineAction('UPDATE_LIST_VIEW', call => {
  const { identifiers } = call
  let { payload } = call
  const { formChange } = payload
  if (!isFormChange(formChange)) throw new TavrikError('API_VALIDATION_FAILED', 'formChange has no known form')
  const place = at(listViews, identifiers.listId)
  const given: FormSettings | undefined = payload.settings
  if (given) {
    const stored = getToChange(call, place, identifiers.uuid)
    // Whoever sends all settings back has not written what is stored.
    if (!isEqual(given.pages, stored.settings.pages)) payload = { ...payload, settings: takeForm(stored.type, given) }
  }
  return updateView(call, place, identifiers.uuid, payload, settings => {
    const stored = getToChange(call, place, identifiers.uuid)
    requireReadScopeToMail(call, identifiers.listId, settings, stored.settings)
    if (Object.keys(settings.nodePositions ?? {}).length > maxNodes)
      throw new TavrikError('API_VALIDATION_FAILED', `A map has at most ${maxNodes} nodes`)
    if (formChange && countPagesAndControls((settings as FormSettings).pages ?? []) > maxPagesAndControls)
      throw new TavrikError('API_VALIDATION_FAILED', `A form has at most ${maxPagesAndControls} pages and questions`)
    return stored.type === viewTypes.FORM ? rememberQuestions(call.database, stored, settings, call.now) : settings
  })
})
