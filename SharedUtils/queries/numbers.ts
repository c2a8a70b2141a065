import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById } from '../elements/element-categories'
import { getPrimaryColumn } from '../sorting/primary-column'

export const typeNameOf = ({ elementcategory }: ListElement) => elementcategoriesById[elementcategory].name

/**
 * Makes what gives the numbers that entries hold in a field; undefined for a field that holds none. A formula that
 * failed counts as empty.
 */
export function makeNumbersReader(listElement: ListElement): ((entries: readonly ListEntry[]) => number[]) | undefined {
  if (!['Number', 'Formula'].includes(typeNameOf(listElement))) return undefined
  const key = getPrimaryColumn({ listElement })
  return entries => entries.map(entry => entry[key]).filter(Number.isFinite) as number[]
}
