import type { ListElement } from '#contract/lists'

/** The people of a field with one more. Where it holds a single one, the new one takes the place. Undefined: nothing changes. */
export function withPerson(
  { elementData }: Pick<ListElement, 'elementData'>,
  persons: readonly number[],
  id: number,
): number[] | undefined {
  if (persons.includes(id)) return undefined
  return elementData?.multiple === false ? [id] : [...persons, id]
}
