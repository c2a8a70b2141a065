/** Which types a new field can have, with what it starts with. Knows no list: what one has already is left out later. */
import { sortBy } from 'es-toolkit'
import type { ListElement } from '#contract/lists'
import { availableMigrations } from '#shared/constants/data-model/fields'
import { type Elementcategory, TavrikElementcategories } from '#shared/elements/element-categories'
import { hasFormula } from '#shared/elements/elements'
import { typeNameOf } from '#shared/entries/rules'

/** Only older lists have them. */
const legacyTypes: ReadonlySet<string> = new Set(['Hierarchy', 'Formula'])

export const getElementTypeOptions = (selectable: readonly Elementcategory[] = TavrikElementcategories) =>
  sortBy(
    selectable.filter(({ isStatic, name }) => !isStatic && !legacyTypes.has(name)),
    ['id'],
  )

/** What a list has one of at most is not offered twice. */
export const withoutTakenSingletons = (types: readonly Elementcategory[], elements: readonly ListElement[]) =>
  types.filter(({ singleton, id }) => !singleton || !elements.some(({ elementcategory }) => elementcategory === id))

/** The settings of a new field. A field of references leads to the open list until another is chosen. */
export const settingsOfNewField = (
  { id, name, elementDataDefaults, businessDataDefaults }: Elementcategory,
  openList: { uuid: string } | null | undefined,
): Pick<ListElement, 'elementcategory' | 'elementData' | 'businessData'> => ({
  elementcategory: id,
  elementData: {
    ...structuredClone(elementDataDefaults),
    ...(name === 'References' && { childListUUID: openList?.uuid }),
  },
  businessData: structuredClone(businessDataDefaults),
})

/** What the values of a field can be turned into. */
export function findConversionTargets(element: ListElement): readonly Elementcategory[] {
  const type = typeNameOf(element)
  const names: readonly string[] = availableMigrations[type as keyof typeof availableMigrations] ?? []
  return hasFormula(element) ? [] : TavrikElementcategories.filter(({ name }) => name !== type && names.includes(name))
}
