/** What repeats with an entry, and what calendars show of its occurrences besides. */
import type { EntryReference, EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById, type FieldTypeName } from '../elements/element-categories'
import { findCategory } from '../elements/find-category'
import type { EntryPerson } from '../entries/data'
import { getMinimalEntryForReferencesSort } from '../entries/references'
import { toValue } from '../entries/rules'
import type { VirtualOccurrence } from './rule'

/** Files belong to one entry, subentries have one parent, and results are worked out for each. */
const ignoredTypes: readonly FieldTypeName[] = ['Files', 'Subentries', 'Hierarchy', 'Formula']

/**
 * Names what a rule's template may hold: a key like `title_text` for each value that a field's
 * definition gives a column. Search texts are left out even where they have one.
 */
export function buildRuleTemplateKeysForElements({ elements }: { elements: readonly ListElement[] }): string[] {
  const keys = elements.flatMap(({ uuid, elementcategory }) => {
    const { name, businessDataDefinition } = elementcategoriesById[elementcategory]
    if (ignoredTypes.includes(name)) return []
    const stored = Object.entries(businessDataDefinition).filter(
      ([key, { createColumnInDatabase }]) => createColumnInDatabase && key !== 'searchText',
    )
    return stored.map(([key]) => `${uuid}_${key}`)
  })
  // It comes from no field's definition, so it is added by hand.
  return [...keys, 'checklists']
}

/**
 * Carries no `id`, so that `findPerson` can put the one it looked for beside it.
 */
const unknownPerson = {
  displayname: 'Member not found',
  imageLink: null,
  isImagePreferred: false,
  initials: '??',
  username: '????',
}

interface Sources {
  elements: readonly ListElement[]
  usersById: Readonly<Record<number, EntryPerson>>
  getEntryForIdentifiers(identifiers: { listId: number; uuid: string }): ListEntry | null | undefined
}

/** Adds the records that ids stand for. Stored entries have theirs from the start. */
export function joinComputedValuesToVirtualOccurrences({
  virtualOccurrences,
  elements,
  usersById,
  getEntryForIdentifiers,
}: Sources & { virtualOccurrences: readonly VirtualOccurrence[] }): VirtualOccurrence[] {
  const findPerson = (id: number) => usersById[id] ?? { id, ...unknownPerson }
  // In two steps, because a field's references share one list while `map` passes each uuid. A
  // missing entry stays in place with `NOT_FOUND`, so there are as many results as ids.
  const findReference = (listId: number) => (uuid: string) => {
    const entry = getEntryForIdentifiers({ listId, uuid })
    return entry ? getMinimalEntryForReferencesSort(entry) : ({ listId, uuid, NOT_FOUND: true } as EntryReference)
  }
  const title = elements.find(({ isPrimary }) => isPrimary)

  // Reads the occurrence as it was handed in, not what other fields have added, so no field has to
  // wait for another.
  const join = (occurrence: VirtualOccurrence, { uuid, elementcategory, elementData }: ListElement): EntryValues => {
    const references = occurrence[`${uuid}_references`] ?? []
    switch (elementcategoriesById[elementcategory].name) {
      case 'Categories': {
        // An id without a category is dropped, unlike people and references: [2, 9] gives one
        // category when 9 is unknown.
        const categories = (occurrence[`${uuid}_categories`] ?? []).flatMap(
          id => findCategory({ elementData }, id) ?? [],
        )
        return toValue(`${uuid}_categories_sort`, categories)
      }
      // Template keys leave files out, so there are none to look up.
      case 'Files':
        return toValue(`${uuid}_filesData`, [])
      case 'Persons':
        return toValue(`${uuid}_persons_sort`, (occurrence[`${uuid}_persons`] ?? []).map(findPerson))
      case 'References':
        // Without a child list there is nowhere to look, and the result is empty whatever the
        // references hold.
        return toValue(
          `${uuid}_references_sort`,
          elementData?.childList ? references.map(findReference(elementData.childList.id)) : [],
        )
      // Both are looked up in the occurrence's own list.
      case 'Dependencies':
      case 'Subentries':
        return toValue(`${uuid}_references_sort`, references.map(findReference(occurrence.listId)))
      default:
        return {}
    }
  }
  // No id gives no name; an unknown one gives that of `unknownPerson`.
  const nameOf = (id: number | null | undefined) => (id ? findPerson(id).displayname : undefined)
  // Makes new objects and leaves those handed in as they were. Joined values come later and
  // replace the occurrence's own under the same key. `displayString` is null without a primary
  // field or a value in it.
  return virtualOccurrences.map(occurrence => ({
    ...occurrence,
    ...Object.assign({}, ...elements.map(element => join(occurrence, element))),
    created_by_displayname: nameOf(occurrence.created_by),
    updated_by_displayname: nameOf(occurrence.updated_by),
    deprecated_by_displayname: nameOf(occurrence.deprecated_by),
    displayString: (title && occurrence[`${title.uuid}_text`]) ?? null,
  }))
}
