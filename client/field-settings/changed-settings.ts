import { isEqual, pickBy } from 'es-toolkit'
import { rebaseSettings } from '#client/controls'
import type { ListElement } from '#contract/lists'

type Edited = Pick<ListElement, 'name' | 'description' | 'elementData' | 'businessData' | 'formulaData'>

const settingsOf = (element: Edited, part: 'elementData' | 'businessData'): Record<string, unknown> =>
  element[part] ?? {}

/** A formula is one thing: half of mine and half of theirs would be neither. The server notes who has written it. */
function formulaOf({ formulaData }: Edited): object | undefined {
  return (formulaData as { expression?: object } | null | undefined)?.expression
}

/** What is to be sent after a field was edited. `current` is the field as it is by now. */
export function changesOf(before: Edited, edited: Edited, current: Edited): Partial<Edited> {
  const rebase = (part: 'elementData' | 'businessData') =>
    rebaseSettings(settingsOf(before, part), settingsOf(edited, part), settingsOf(current, part))
  const changes = {
    name: edited.name.trim() === before.name ? undefined : edited.name.trim(),
    description: (edited.description ?? '') === (before.description ?? '') ? undefined : edited.description,
    elementData: rebase('elementData'),
    businessData: rebase('businessData'),
    formulaData: isEqual(formulaOf(before), formulaOf(edited)) ? undefined : { expression: formulaOf(edited) },
  }
  return pickBy(changes, value => value !== undefined) as Partial<Edited>
}
