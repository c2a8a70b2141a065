import { isEqual, pickBy } from 'es-toolkit'
import { rebaseCategories } from '#client/controls'
import type { ElementData, ListElement } from '#contract/lists'

type Edited = Pick<ListElement, 'name' | 'description' | 'elementData' | 'businessData' | 'formulaData'>

const settingsOf = (element: Edited, part: 'elementData' | 'businessData'): Record<string, unknown> =>
  element[part] ?? {}

/** Only the user's own changes, on top of what others have changed since. Nothing where there are none. */
function rebase(before: Edited, edited: Edited, current: Edited, part: 'elementData' | 'businessData') {
  const [old, mine, theirs] = [settingsOf(before, part), settingsOf(edited, part), settingsOf(current, part)]
  const changed = pickBy(mine, (value, key) => !isEqual(value, old[key as string]))
  if (!Object.keys(changed).length) return undefined
  const { predefinedCategories } = changed as ElementData
  return {
    ...theirs,
    ...changed,
    ...(predefinedCategories && {
      predefinedCategories: rebaseCategories(
        (old as ElementData).predefinedCategories ?? [],
        predefinedCategories,
        (theirs as ElementData).predefinedCategories ?? [],
      ),
    }),
  }
}

/** A formula is one thing: half of mine and half of theirs would be neither. The server notes who has written it. */
function formulaOf({ formulaData }: Edited): object | undefined {
  return (formulaData as { expression?: object } | null | undefined)?.expression
}

/** What is to be sent after a field was edited. `current` is the field as it is by now. */
export function changesOf(before: Edited, edited: Edited, current: Edited): Partial<Edited> {
  const changes = {
    name: edited.name.trim() === before.name ? undefined : edited.name.trim(),
    description: (edited.description ?? '') === (before.description ?? '') ? undefined : edited.description,
    elementData: rebase(before, edited, current, 'elementData'),
    businessData: rebase(before, edited, current, 'businessData'),
    formulaData: isEqual(formulaOf(before), formulaOf(edited)) ? undefined : { expression: formulaOf(edited) },
  }
  return pickBy(changes, value => value !== undefined) as Partial<Edited>
}
