import { component, findService, getEntryDisplayString, peek, text } from '#client/core'
import { Button, DialogToggle, Picked } from '#client/ui'
import type { EntryReference } from '#contract/entries'
import type { FieldInputProps } from '../field-view'
import { findChildList } from './find-child-list'

export const ReferencesFieldInput = component<FieldInputProps>('tavrikReferencesFieldInput', (props, scope) => {
  const { element$, value$, onChange, label$ } = props
  const dialogs = scope.service('TavrikUiDialogService')
  const store = scope.service('TavrikStore')
  const listsById$ = findService(scope, 'WorkspacesAndListsLiveCache')?.listsById$
  const uuids$ = scope.DistinctObservableValue(() => value$.getValue()?.references ?? [])
  const loaded$ = scope.AsyncComputedObservableValue(
    [uuids$],
    async uuids => {
      const known = peek(value$)?.references_sort ?? []
      if (uuids.every(uuid => known.some(entry => entry.uuid === uuid))) return known
      const { id } = await findChildList(scope, peek(element$))
      return store.entries({ listId: id }).loadViaUUID({ uuids, allowDeprecated: true })
    },
    null as readonly EntryReference[] | null,
  )
  const findEntry = (uuid: string) =>
    [...(loaded$.getValue() ?? []), ...(value$.getValue()?.references_sort ?? [])].find(entry => entry.uuid === uuid)
  const entries = () => uuids$.getValue().flatMap(uuid => findEntry(uuid) ?? [])
  /** One that is gone can still be taken out. */
  const drawEntry = (uuid: string) => {
    const entry = findEntry(uuid)
    const name = entry
      ? getEntryDisplayString(entry, listsById$?.getValue()[entry.listId])
      : text('ERRORS.NOT_FOUND.NAME')
    return <Picked key={uuid} name={name} onRemove={() => set(peek(uuids$).filter(other => other !== uuid))} />
  }
  /** By their uuids: an entry that did not load stays. */
  const set = (references: readonly string[], added: readonly EntryReference[] = []) => {
    const known = [...entries(), ...added].filter(({ uuid }) => references.includes(uuid))
    const value = { ...peek(value$), references: [...references], references_sort: known }
    value$.setValue(value)
    onChange(value)
  }
  const pick = async () => {
    const childList = await findChildList(scope, peek(element$))
    return dialogs.createDialog(
      'SelectReferenceDialog',
      { childList, chosenUUIDs: peek(uuids$), allowCreation: false },
      { mode: 'dropdown' },
    )
  }
  return () => (
    <fieldset class="tavrik-field-input" aria-label={label$.getValue() ?? element$.getValue().name}>
      {loaded$.getValue() && uuids$.getValue().map(drawEntry)}
      {!props.isDisabled$.getValue() && (
        <DialogToggle opens={pick} onResult={entry => set([...peek(uuids$), entry.uuid], [entry])} choosesSeveral>
          <Button size="s" icon="plus">
            {props.placeholder$.getValue() ?? text('CONTROLS.REFERENCES.CHOOSE')}
          </Button>
        </DialogToggle>
      )}
    </fieldset>
  )
})
