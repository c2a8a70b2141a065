import './persons-row.css'
import { component, directive, ObservableValue, peek, text } from '#client/core'
import { Button, DialogToggle, faceOf, Person, RemoveButton, userDndTarget } from '#client/ui'
import type { PublicUser } from '#contract/accounts'
import { type RowProps, readValue } from '../field-view'
import { PropertyValue } from '../rows/property'
import { makeRowState } from '../rows/row-state'
import { withPerson } from './with-person'

export const PersonsElementControlRows = component<RowProps>('tavrikPersonsElementControlRows', (props, scope) => {
  const { cell$, readOnly$, emptyText, save, beginsWithPicking } = makeRowState(props, scope)
  const dialogs = scope.service('TavrikUiDialogService')
  const idsOf = () => readValue(peek(cell$).entry, peek(cell$).element, 'persons') ?? []
  const isSelectUserDialogOpen$ = ObservableValue(beginsWithPicking(!idsOf().length))

  const SelectUserDialog = () =>
    dialogs.createDialog(
      'SelectPersonDialog',
      { listId: peek(cell$).element.listId, excludedUserIds: idsOf() },
      { mode: 'dropdown', containerKey: peek(props.dialogContainerKey$) },
    )
  function assignUser(user: Pick<PublicUser, 'id'>): void {
    const persons = withPerson(peek(cell$).element, idsOf(), user.id)
    if (persons) void save({ persons }, { persons: idsOf() })
  }
  const removeUser = ({ id }: PublicUser) => {
    const persons = idsOf().filter(other => other !== id)
    return persons.length !== idsOf().length && save({ persons }, { persons: idsOf() })
  }
  // People can be dropped anywhere on the value.
  const takes = directive<HTMLElement>(userDndTarget(scope, assignUser))
  return () => {
    const { entry, element } = cell$.getValue()
    const users = (readValue(entry, element, 'persons_sort') ?? []) as PublicUser[]
    const isReadOnly = readOnly$.getValue()
    return (
      <PropertyValue isFixed ref={takes}>
        {!users.length && isReadOnly && (
          <span class="tavrik-control-empty-message">
            {emptyText('CONTROLS.PERSONS.NOBODY', 'CONTROLS.PERSONS.NOBODY')}
          </span>
        )}
        {users.map(user => (
          <span key={user.id} class="tavrik-persons-row__person">
            <Person {...faceOf(user)} />
            {!isReadOnly && (
              <RemoveButton
                name={faceOf(user).name}
                label={text('UI.PICKED.REMOVE', { name: faceOf(user).name })}
                onPress={() => removeUser(user)}
              />
            )}
          </span>
        ))}
        {!isReadOnly && (
          <DialogToggle opens={SelectUserDialog} isOpen$={isSelectUserDialogOpen$} onResult={assignUser} choosesSeveral>
            <Button
              kind="quiet"
              size="s"
              {...(users.length ? { icon: 'plus' as const } : { class: 'tavrik-persons-row__first' })}
              label={text('CONTROLS.PERSONS.ASSIGN_MEMBER')}
            >
              {!users.length && emptyText('CONTROLS.PERSONS.ASSIGN_MEMBER')}
            </Button>
          </DialogToggle>
        )}
      </PropertyValue>
    )
  }
})
