import { component, device, keepTrying, ObservableValue, peek, text } from '#client/core'
import { Avatar, Button, DialogToggle, faceOf, Icon } from '#client/ui'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { FormRunContext } from '../../run/form-run'
import { answerOf } from '../answer'
import type { ControlProps } from '../control-view'
import { missing, Question } from '../question'

export const PersonsControl = component<ControlProps>(
  'tavrikFormViewPersonsInputControl',
  ({ control$, entry$ }, scope) => {
    const { read, write } = answerOf(control$, entry$)
    const dialogs = scope.service('TavrikUiDialogService')
    const store = scope.service('TavrikStore')
    const people$ = ObservableValue<readonly User[]>([])
    /** Whoever has nothing but the link of the form sees no members, and must not be held up by this question. */
    const isClosed$ = ObservableValue(false)
    const listId = peek(control$).element?.listId
    if (scope.find(FormRunContext) && listId !== undefined)
      store
        .listAccesses({ listId })
        .load()
        .catch(error => isClosed$.setValue(['FORBIDDEN', 'NOT_FOUND'].includes(TavrikError.from(error).key)))
    const ids = peek(scope.ComputedObservableValue(() => read('persons') ?? []))
    const set = (people: readonly User[]) => {
      people$.setValue(people)
      write({ persons: people.map(({ id }) => id) })
    }
    if (ids.length) keepTrying(scope, async () => people$.setValue(await store.users().loadByIds(ids)))()
    const error$ = scope.ComputedObservableValue(() =>
      isClosed$.getValue() ? undefined : missing(control$, (read('persons') ?? []).length > 0),
    )
    const pick = () =>
      dialogs.createDialog(
        'SelectPersonDialog',
        {
          listId: peek(control$).element?.listId,
          excludedUserIds: peek(people$).map(({ id }) => id),
          showAddMember: false,
        },
        { mode: device.isPhone ? 'modal' : 'dropdown' },
      )
    return () => {
      const { multiple, placeholder } = control$.getValue()
      const people = people$.getValue()
      return (
        <Question control$={control$} error$={error$}>
          {people.map(user => (
            <div key={user.id} class="tavrik-question__row">
              <Avatar {...faceOf(user)} isDecoration />
              <span class="ui-truncate" dir="auto">
                {faceOf(user).name}
              </span>
              <Button
                kind="quiet"
                size="s"
                icon="x"
                label={text('FORM.REMOVE', { name: faceOf(user).name })}
                onPress={() => set(people.filter(({ id }) => id !== user.id))}
              />
            </div>
          ))}
          {isClosed$.getValue() && <p class="ui-muted">{text('FORM.PERSONS_CLOSED')}</p>}
          {!isClosed$.getValue() && (multiple || !people.length) && (
            <DialogToggle
              opens={pick}
              onResult={user => set(peek(control$).multiple ? [...peek(people$), user] : [user])}
              choosesSeveral={multiple}
            >
              <button type="button" class="tavrik-form-drop">
                <Icon name="user-plus" />
                {placeholder || text('FORM.ADD_PERSON')}
              </button>
            </DialogToggle>
          )}
        </Question>
      )
    }
  },
)
