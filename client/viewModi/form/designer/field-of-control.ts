/** The field of the list that a question fills: which ones it can fill, and how it comes to agree with the question. */
import { omit } from 'es-toolkit'
import { rebaseSettings } from '#client/controls'
import type { ElementData, List, ListElement } from '#contract/lists'
import { addCategories } from '#shared/elements/add-categories'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { isEntryValueReadOnlyForElement } from '#shared/elements/elements'
import { type FormControl, fieldTypeOf, fillsField } from '#shared/forms/controls'
import { createUUID } from '#shared/utils/random'

export type Answers = readonly { title: string }[]

/** Made when the question is saved. */
export const isNewField = (element: ListElement | null | undefined): boolean =>
  element !== null && element !== undefined && element.id === undefined

/** `answers`: those that were written for the question before it became one of labels. */
export function makeField(type: string, { id: listId }: List, answers: Answers = []): ListElement | undefined {
  const fieldType = fieldTypeOf(type)
  if (!fieldType) return undefined
  const { id, elementDataDefaults, businessDataDefaults } = elementcategoriesByName[fieldType]
  return {
    listId,
    uuid: createUUID(),
    name: '',
    elementcategory: id,
    elementData: {
      ...structuredClone(elementDataDefaults ?? {}),
      // What people answer, such as their birthday, is no deadline.
      ...(fieldType === 'Date' && { highlightOverdue: false }),
      ...(fieldType === 'Categories' && {
        predefinedCategories: addCategories(
          [],
          answers.map(({ title }) => title.trim()).filter(title => title),
        ),
      }),
    },
    businessData: structuredClone(businessDataDefaults ?? {}),
  } as unknown as ListElement
}

/** Of a field that is not made yet, as answers that another one is to have. */
export const labelsOf = ({ element }: FormControl): Answers =>
  (element?.elementData?.predefinedCategories ?? []).map(({ name }) => ({ title: name }))

/** With those of the written answers that it lacks, such as one that nobody has given yet. */
export function withLabels(element: ListElement, answers: Answers = []): ListElement {
  const { predefinedCategories } = element.elementData ?? {}
  if (!predefinedCategories) return element
  const present = new Set(predefinedCategories.flatMap(({ name, deprecated_at }) => (deprecated_at ? [] : name)))
  const missing = answers.map(({ title }) => title.trim()).filter(title => title && !present.has(title))
  if (!missing.length) return element
  const elementData = { ...element.elementData, predefinedCategories: addCategories(predefinedCategories, missing) }
  return { ...element, elementData }
}

export const findFields = (type: string, elements: readonly ListElement[]): ListElement[] =>
  elements.filter(element => fillsField(type, element) && !isEntryValueReadOnlyForElement(element))

/** A field is called as its question, on one line. */
export const nameOfField = ({ title, placeholder }: FormControl, usual: string): string =>
  (title?.trim() || placeholder?.trim() || usual).replace(/\s*\n\s*/g, ' ')

/** A question that takes several answers needs a field that holds several. */
export const elementDataFor = ({ multiple, element }: FormControl): ElementData =>
  ({
    ...element?.elementData,
    ...(multiple && element?.elementData?.multiple === false && { multiple: true }),
  }) as ElementData

/**
 * What the settings of a question have changed in its field. `former`: as it was when they were opened; what colleagues have
 * changed since then stays.
 */
export function findFieldChanges(
  control: FormControl,
  former: ListElement,
  current: ListElement,
): Partial<ListElement> | undefined {
  // The other list comes along with its field, and is no setting.
  const settingsOf = (elementData: ElementData | null | undefined) => omit(elementData ?? {}, ['childList'])
  const elementData = rebaseSettings(
    settingsOf(former.elementData),
    settingsOf(elementDataFor(control)),
    settingsOf(current.elementData),
  )
  return elementData && { elementData }
}
