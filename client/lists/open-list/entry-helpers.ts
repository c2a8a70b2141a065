/** What screens ask about an entry: its name, which fields say something, and the values that a line of text means. */

import { ControlService, fieldViewOf, valuesOfPlainText } from '#client/controls'
import { getEntryDisplayString } from '#client/core'
import type { ListEntry, NewEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { type Elementcategory, elementcategoriesById, type FieldTypeId } from '#shared/elements/element-categories'
import { isEntryValueReadOnlyForElement } from '#shared/elements/elements'
import { textEllipsis } from '#shared/formats/entries'

export const getIconClassNamesForListElement = (element: Pick<ListElement, 'elementcategory'>): string =>
  fieldViewOf(element).iconClassNames
export const getIconClassNamesForElementcategory = ({ id }: Pick<Elementcategory, 'id'>): string =>
  getIconClassNamesForListElement({ elementcategory: id })

const typeNameOf = ({ elementcategory }: Pick<ListElement, 'elementcategory'>) =>
  elementcategoriesById[elementcategory as FieldTypeId]?.name
const isEmpty = (value: unknown): boolean =>
  value === undefined ||
  value === null ||
  value === '' ||
  (typeof value === 'object' && Object.keys(value).length === 0)

interface EmptinessOptions {
  /** Leaves out dates without a time. */
  requireTimeForDate?: boolean
  /** Without it subentries count only where the field shows its path. */
  checkReferencesForSubentries?: boolean
}

/** In the given order. Zero and a missing tick say something. */
export function getNonEmptyElements(
  listElements: readonly ListElement[],
  listEntry: NewEntry,
  { requireTimeForDate = false, checkReferencesForSubentries = true }: EmptinessOptions = {},
): ListElement[] {
  const values = listEntry as Readonly<Record<string, unknown>>
  return listElements.filter(element => {
    const { uuid, elementData } = element
    const type = typeNameOf(element)
    if (type === 'Date' && requireTimeForDate && values[`${uuid}_hasTime`] === false) return false
    if (type !== 'Subentries') return !isEmpty(values[ControlService.getPrimaryKey(element)])
    const hasPath = Boolean(elementData?.showPath) && !isEmpty(values[`${uuid}_path`])
    return hasPath || (checkReferencesForSubentries && !isEmpty(values[`${uuid}_references`]))
  })
}

export interface DisplayStringOptions {
  /** Says what its entries are called. */
  list?: Pick<List, 'itemName' | 'itemNamePlural'> | null
  maxLength?: number
}
export interface DisplayStringContainer {
  displayString: string
  /** The entry has no title: what it is called stands in its place. */
  isDefault: boolean
}

/** Plain text. Whoever builds HTML of it escapes it there. */
export function getDisplayStringContainer(
  displayString: string | null | undefined,
  listEntryId: number | undefined,
  { list = null, maxLength }: DisplayStringOptions = {},
): DisplayStringContainer {
  const isDefault = !displayString
  const name = getEntryDisplayString({ displayString, id: listEntryId }, list)
  const isLonger = maxLength !== undefined && name.length > maxLength
  return { displayString: isLonger ? `${name.slice(0, Math.max(0, maxLength - 3))}${textEllipsis}` : name, isDefault }
}

interface TypedEntry {
  text: string
  listElements: readonly ListElement[]
  /** Null for a new one. */
  listEntry?: ListEntry | null
  list?: List
}

const withoutBlanks = (name: string) => name.replaceAll(' ', '').toLowerCase()

/** "Call the client #highpriority" is the title "Call the client", and the category "High Priority" where the list has one. */
export function getListEntryUpdateOrCreateParams({ text, listElements, listEntry = null }: TypedEntry): NewEntry {
  const primary = listElements.find(({ isPrimary }) => isPrimary)
  if (!primary) throw new Error('The list has no field for titles')
  const held = (listEntry ?? {}) as Readonly<Record<string, unknown>>
  const values: Record<string, unknown> = {}
  const choices = listElements.filter(
    element => typeNameOf(element) === 'Categories' && !isEntryValueReadOnlyForElement(element),
  )

  /** Whether any field has a category of this name. */
  function choose(tag: string): boolean {
    const found = choices.flatMap(({ uuid, elementData }) => {
      const category = elementData?.predefinedCategories?.find(
        ({ name, deprecated_at }) => !deprecated_at && withoutBlanks(name) === tag.toLowerCase(),
      )
      return category?.id === undefined
        ? []
        : [{ key: `${uuid}_categories`, id: category.id, isMultiple: elementData?.multiple !== false }]
    })
    for (const { key, id, isMultiple } of found) {
      const before = (values[key] ?? held[key] ?? []) as readonly number[]
      const isHeld = before.includes(id) && (isMultiple || before.length === 1)
      if (!isHeld) values[key] = isMultiple ? [...before, id] : [id]
    }
    return found.length > 0
  }

  const title = text.trim().replace(/\s?#(\S+)/g, (token, tag: string) => (choose(tag) ? '' : token))
  const now = new Date().toISOString()
  return {
    ...valuesOfPlainText(primary, title.trim()),
    ...values,
    updated_at: now,
    ...(listEntry === null && { created_at: now }),
  } as NewEntry
}
