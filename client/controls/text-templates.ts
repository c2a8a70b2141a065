/** `ElementsTextTemplates`: the value of one field of one entry as plain text, by field type. For exports and summaries. */
import { mapValues } from 'es-toolkit'
import type { Needs } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById, elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import { writeValue } from '#shared/fields/write-value'
import type { GeneralSettings } from '#shared/settings/settings'
import { mannerOfSummary } from './value-text'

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
  const template: Template = ({ element, listEntry, options }) =>
    writeValue(listEntry, element, mannerOfSummary(getUserSettings(), getTimezone(), options?.includeRichText))
  return mapValues(elementcategoriesByName, () => template)
}

export const textTemplatesOf = ({ AuthenticationService }: Needs<'AuthenticationService'>): ElementsTextTemplates =>
  makeElementsTextTemplates(AuthenticationService)

/** The text of any field; empty for a type that this client does not know. */
export const writeElement = (templates: ElementsTextTemplates, element: ListElement, listEntry: ListEntry): string =>
  templates[elementcategoriesById[element.elementcategory]?.name]?.({ element, listEntry }) ?? ''
