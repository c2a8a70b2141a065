import type { ListElement } from '#contract/lists'
import { type CellProps, readValue, valuesFor } from '../field-view'

/** The people of a field with one more. Where it holds a single one, the new one takes the place. Undefined: nothing changes. */
export function withPerson(
  { elementData }: Pick<ListElement, 'elementData'>,
  persons: readonly number[],
  id: number,
): number[] | undefined {
  if (persons.includes(id)) return undefined
  return elementData?.multiple === false ? [id] : [...persons, id]
}

/** For a person who was dropped on a value. */
export function assignPerson({ entry, element, context }: CellProps, id: number): void {
  const before = readValue(entry, element, 'persons') ?? []
  const persons = withPerson(element, before, id)
  if (persons && !context.isReadOnly)
    void context.save(entry, { ...valuesFor(element, { persons }), seen: valuesFor(element, { persons: before }) })
}
