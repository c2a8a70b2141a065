import { type Observable, text, writeWithName } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById } from '#shared/elements/element-categories'
import { typeNameOf } from '#shared/entries/rules'
import { shorten } from '#shared/text/shorten'
import { type ElementsTextTemplates, writeElement } from '../text-templates'

/** What an entry says besides its name, in one line: "Stage: Draft · Hours: 4". */
export const makeEntrySummary =
  (
    templates: ElementsTextTemplates,
    elements$: Observable<readonly ListElement[]>,
    hiddenUuids: readonly string[] = [],
  ) =>
  (entry: ListEntry): string => {
    // "Checked" fits a column with that name alone.
    const write = (element: ListElement, entry: ListEntry) =>
      typeNameOf(element) === 'Checkbox'
        ? text(entry[`${element.uuid}_checked`] ? 'BUTTONS.YES' : 'BUTTONS.NO')
        : writeElement(templates, element, entry)
    const parts = elements$.getValue().flatMap(element => {
      const isLeftOut =
        element.isPrimary ||
        hiddenUuids.includes(element.uuid) ||
        elementcategoriesById[element.elementcategory]?.isStatic
      const value = isLeftOut ? '' : write(element, entry)
      return value ? writeWithName(shorten(element.name, 50), shorten(value, 75)) : []
    })
    return shorten(parts.join(' · '), 300)
  }
