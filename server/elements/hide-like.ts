import { isEqual } from 'es-toolkit'
import type { ListElement } from '#contract/lists'
import type { FormSettings } from '#shared/forms/pages'
import { viewTypes } from '#shared/views/view-types'
import { changeAccess } from '../accesses/accesses'
import { findAccesses } from '../accesses/records'
import type { ResourceChange } from '../action'
import { listTarget, type WriteContext } from '../rights/rights'
import { listViews, write } from '../views/shelves'

/** Questions for entries of this list leave fields out as well, in forms of any list. */
function hideInForms(writing: WriteContext, { uuid }: ListElement, made: ListElement): ResourceChange[] {
  const forms = listViews.table.findAll(writing.database, 'instr(settings, ?) AND type = ?', uuid, viewTypes.FORM)
  return forms.flatMap(form => {
    const { pages } = form.settings as FormSettings
    const changed = pages?.map(page => ({
      ...page,
      controls: page.controls.map(control =>
        control.hiddenListElementUuids?.includes(uuid)
          ? { ...control, hiddenListElementUuids: [...control.hiddenListElementUuids, made.uuid] }
          : control,
      ),
    }))
    if (isEqual(changed, pages)) return []
    return write(writing, listViews, form, { settings: { ...form.settings, pages: changed } }).changes
  })
}

/**
 * What was made from a field, with its values, is seen by those who see the field: a list of those that are hidden names
 * both, and so does one of those that are shown.
 */
export const hideLike = (writing: WriteContext, original: ListElement, made: ListElement): ResourceChange[] => [
  ...findAccesses(writing.database, listTarget(original.listId)).flatMap(access => {
    const { elementRestrictions } = access
    if (!elementRestrictions?.elementIds?.includes(original.id)) return []
    const elementIds = [...elementRestrictions.elementIds, made.id]
    return changeAccess(writing, access, { elementRestrictions: { ...elementRestrictions, elementIds } })
  }),
  ...hideInForms(writing, original, made),
]
