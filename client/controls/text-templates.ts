/** `ElementsTextTemplates`: the value of one field of one entry as plain text, by field type. For exports and summaries. */
import { type Needs, text } from '#client/core'
import type { PublicUser } from '#contract/accounts'
import type { EntryReference, ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { ListElement } from '#contract/lists'
import { getDateDisplayString } from '#shared/dates/display'
import { elementcategoriesById, type FieldTypeName } from '#shared/elements/element-categories'
import type { GeneralSettings } from '#shared/settings/settings'
import { getFormattedNumberText } from '#shared/text/numbers'
import { getCategories } from './categories/find-categories'
import { getDisplayStringForHierarchyValue } from './control-service'
import { readValue } from './field-view'

type Template = (given: {
  element: ListElement
  listEntry: ListEntry
  options?: { includeRichText?: boolean }
}) => string
export type ElementsTextTemplates = Readonly<Record<FieldTypeName, Template>>
declare module '#client/core' {
  interface Services {
    ElementsTextTemplates: ElementsTextTemplates
  }
}

interface Reading {
  getUserSettings(): GeneralSettings
  getTimezone(): string
}

export function makeElementsTextTemplates({ getUserSettings, getTimezone }: Reading): ElementsTextTemplates {
  type Date = Omit<Parameters<typeof getDateDisplayString>[0], 'userSettings' | 'timezone' | 'locale'>
  const writeDate = (date: Date) => {
    const userSettings = getUserSettings()
    return getDateDisplayString({ ...date, userSettings, locale: userSettings.language, timezone: getTimezone() }) ?? ''
  }
  const writeNumber = (number: number, listElement: ListElement) =>
    Number.isNaN(number)
      ? ''
      : getFormattedNumberText({ number, listElement, decimalFormat: getUserSettings().decimalFormat })
  const readReferences = (listEntry: ListEntry, element: ListElement): EntryReference[] =>
    (readValue(listEntry, element, 'references_sort') ?? []).filter(({ ACCESS_DENIED }) => !ACCESS_DENIED)
  const names: Template = ({ element, listEntry }) =>
    readReferences(listEntry, element)
      .map(({ displayString }) => displayString ?? '')
      .join(', ')
  const moment =
    (key: 'created_at' | 'updated_at' | 'deprecated_at'): Template =>
    ({ listEntry }) =>
      writeDate({ startDate: listEntry[key], hasTime: true })
  const person =
    (key: 'created_by_displayname' | 'updated_by_displayname' | 'deprecated_by_displayname'): Template =>
    ({ listEntry }) =>
      listEntry[key] ?? ''

  return {
    Textfield: ({ element, listEntry, options }) =>
      readValue(listEntry, element, options?.includeRichText ? 'text' : 'searchText') ?? '',
    Date: ({ element, listEntry }) =>
      writeDate({
        startDate: readValue(listEntry, element, 'date'),
        endDate: readValue(listEntry, element, 'endDate'),
        duration: readValue(listEntry, element, 'duration'),
        hasTime: readValue(listEntry, element, 'hasTime'),
      }),
    Categories: ({ element, listEntry }) =>
      getCategories({ entry: listEntry, element })
        .map(({ name }) => name)
        .join(', '),
    Persons: ({ element, listEntry }) =>
      ((readValue(listEntry, element, 'persons_sort') ?? []) as PublicUser[])
        .map(({ displayname }) => displayname)
        .join(', '),
    Checkbox: ({ element, listEntry }) => (readValue(listEntry, element, 'checked') ? 'checked' : 'unchecked'),
    Link: ({ element, listEntry }) => readValue(listEntry, element, 'link') ?? '',
    Hierarchy: ({ element, listEntry }) => getDisplayStringForHierarchyValue(readValue(listEntry, element, 'value')),
    References: ({ element, listEntry }) =>
      readReferences(listEntry, element)
        .map(({ displayString }) => displayString || text('LIST_ENTRIES.UNTITLED_ENTRY'))
        .join(', '),
    Subentries: names,
    Dependencies: names,
    Number({ element, listEntry }) {
      const number = Number.parseFloat(String(readValue(listEntry, element, 'number')))
      const format = (element.elementData?.format as { name?: string } | null | undefined)?.name
      return writeNumber(format === 'integer' ? Math.trunc(number) : number, element)
    },
    Formula: ({ element, listEntry }) =>
      writeNumber(Number.parseFloat(String(readValue(listEntry, element, 'value'))), element),
    Files: ({ element, listEntry }) =>
      ((readValue(listEntry, element, 'filesData') ?? []) as StoredFile[]).map(({ fileName }) => fileName).join(', '),
    Created_at: moment('created_at'),
    Updated_at: moment('updated_at'),
    Deprecated_at: moment('deprecated_at'),
    Created_by: person('created_by_displayname'),
    Updated_by: person('updated_by_displayname'),
    Deprecated_by: person('deprecated_by_displayname'),
  }
}

export const textTemplatesOf = ({ AuthenticationService }: Needs<'AuthenticationService'>): ElementsTextTemplates =>
  makeElementsTextTemplates(AuthenticationService)

/** The text of any field; empty for a type that this client does not know. */
export const writeElement = (templates: ElementsTextTemplates, element: ListElement, listEntry: ListEntry): string =>
  templates[elementcategoriesById[element.elementcategory]?.name]?.({ element, listEntry }) ?? ''
