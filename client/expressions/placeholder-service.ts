/** What all hosts of the editors share: chips of fields, and chips that stand for nothing any more. */
import { fieldViewOf } from '#client/controls'
import { getLanguage, type Needs, text } from '#client/core'
import type { ListElement } from '#contract/lists'
import type { FieldTypeName } from '#shared/elements/element-categories'
import { typeNameOf } from '#shared/entries/rules'
import {
  buildEntryElementValueExpression,
  buildFormatCategoriesElementValueExpression,
  buildFormatDateElementValueExpression,
  buildFormatNumberElementValueExpression,
  buildFormatTextElementValueExpression,
  getElementUUIDForEntryElementValueExpression,
} from '#shared/expressions/build'
import type { ExpressionNode } from '#shared/expressions/nodes'
import { languages } from '#shared/formats/languages'
import type { ExpressionPlaceholder } from './placeholder'

type Node = ExpressionNode | null | undefined
type ListId = number | null | undefined
type Test = (element: ListElement) => boolean

const isOfType =
  (...names: FieldTypeName[]): Test =>
  element =>
    names.includes(typeNameOf(element))
export const isTextfieldElement = isOfType('Textfield')
export const isNumberElement = isOfType('Number')
export const isDateElement = isOfType('Date')
export const isCategoriesElement = isOfType('Categories')

/** The field types whose values can stand in a text, by the node that writes them. */
const testsByFormat: Readonly<Record<string, Test>> = {
  'format-textfield-element-value': isTextfieldElement,
  'format-number-element-value': isNumberElement,
  'format-date-element-value': isDateElement,
  'format-categories-element-value': isCategoriesElement,
}

export const isPlaceholderValid = (placeholder: ExpressionPlaceholder | null | undefined): boolean =>
  Boolean(placeholder?.expression)

const invalid = (title: string): ExpressionPlaceholder => ({
  title,
  icon: 'fa fa-exclamation-triangle tavrik-color-dangerzone',
})

export interface ExpressionPlaceholderService {
  /** The node is of a kind that has no place here, or names a field that is gone. */
  getInvalidExpressionPlaceholder(): ExpressionPlaceholder
  /** The field is of a type that has no place here. */
  getInvalidElementPlaceholder(): ExpressionPlaceholder
  /** The field could not be loaded. */
  getUnknownElementPlaceholder(): ExpressionPlaceholder
  /** The field whose value a node reads; undefined when it is gone. Rejects when the fields can't be loaded. */
  getEntryElementForEntryElementValueExpression(given: {
    expression: Node
    listId: ListId
  }): Promise<ListElement | undefined>
  getPlaceholderForElement(given: {
    expression: ExpressionNode
    element: ListElement | null | undefined
    isValidElement?: Test
  }): ExpressionPlaceholder
  getEntryElementValueExpressionPlaceholder(given: {
    expression: Node
    listId: ListId
    isValidElement?: Test
  }): Promise<ExpressionPlaceholder>
  /** The chip of a value in a text, which names a field of this list. */
  getTemplateExpressionPlaceholder(given: {
    expression: ExpressionNode
    listId: ListId
  }): Promise<ExpressionPlaceholder>
  /** What writes the value of a field into a text; null where its type has none. */
  getTemplatePlaceholderExpressionForElement(given: {
    element: ListElement
    entryIdentifiers: ExpressionNode
  }): ExpressionNode | null
  /** Writes a date into a text, as the user reads dates. */
  getFormatDateExpression(value: ExpressionNode): ExpressionNode
}

declare module '#client/core' {
  interface Services {
    ExpressionPlaceholderService: ExpressionPlaceholderService
  }
}

export function makeExpressionPlaceholderService({
  TavrikStore,
  AuthenticationService,
}: Needs<'TavrikStore' | 'AuthenticationService'>): ExpressionPlaceholderService {
  const getInvalidExpressionPlaceholder = () => invalid(text('EXPRESSION_PLACEHOLDER_INVALID_EXPRESSION_TITLE'))
  const getInvalidElementPlaceholder = () => invalid(text('EXPRESSION_PLACEHOLDER_INVALID_ELEMENT_TITLE'))
  const getUnknownElementPlaceholder = () => invalid(text('LIST_ADD_ONS.ICAL_LINK.UNKNOWN_ELEMENT'))

  function readDateDisplay() {
    const { dateFormat, timeFormat } = AuthenticationService.userSettings$.getValue()
    const language = getLanguage()
    const { dateLocale } = Object.hasOwn(languages, language)
      ? languages[language as keyof typeof languages]
      : languages.en
    const timezone =
      AuthenticationService.currentUser$.getValue()?.timezone ?? Intl.DateTimeFormat().resolvedOptions().timeZone
    return { dateFormat, timeFormat, timezone, locale: dateLocale }
  }

  const service: ExpressionPlaceholderService = {
    getInvalidExpressionPlaceholder,
    getInvalidElementPlaceholder,
    getUnknownElementPlaceholder,

    async getEntryElementForEntryElementValueExpression({ expression, listId }) {
      const uuid = getElementUUIDForEntryElementValueExpression(expression)
      if (!listId || !uuid) return undefined
      // All of them at once: a formula names several, and an archived one is missing here.
      const elements = await TavrikStore.elements({ listId }).load()
      return elements.find(element => element.uuid === uuid)
    },

    getPlaceholderForElement({ expression, element, isValidElement = () => true }) {
      if (!element) return getInvalidExpressionPlaceholder()
      if (!isValidElement(element)) return getInvalidElementPlaceholder()
      return { title: element.name, icon: fieldViewOf(element).iconClassNames, expression }
    },

    async getEntryElementValueExpressionPlaceholder({ expression, listId, isValidElement }) {
      if (!expression) return getInvalidExpressionPlaceholder()
      try {
        const element = await service.getEntryElementForEntryElementValueExpression({ expression, listId })
        return service.getPlaceholderForElement({ expression, element, isValidElement })
      } catch {
        return getUnknownElementPlaceholder()
      }
    },

    async getTemplateExpressionPlaceholder({ expression, listId }) {
      const isValidElement = testsByFormat[expression.type]
      if (!listId || !isValidElement) return getInvalidExpressionPlaceholder()
      const placeholder = await service.getEntryElementValueExpressionPlaceholder({
        expression: expression.value as Node,
        listId,
        isValidElement,
      })
      return isPlaceholderValid(placeholder) ? { ...placeholder, expression } : placeholder
    },

    getTemplatePlaceholderExpressionForElement({ element, entryIdentifiers }) {
      const value = buildEntryElementValueExpression({ element, entryIdentifiers })
      if (isTextfieldElement(element)) return buildFormatTextElementValueExpression({ value })
      if (isNumberElement(element)) return buildFormatNumberElementValueExpression({ value })
      if (isDateElement(element)) return service.getFormatDateExpression(value)
      return isCategoriesElement(element) ? buildFormatCategoriesElementValueExpression({ value }) : null
    },
    getFormatDateExpression: value => buildFormatDateElementValueExpression({ value }, readDateDisplay()),
  }
  return service
}
