import { component, peek, text } from '#client/core'
import { Avatar, Button, DialogToggle, faceOf, Picked } from '#client/ui'
import type { PublicUser } from '#contract/accounts'
import type { SearchableFieldInputProps } from '../field-input'

/** Ids alone are enough to begin with: the people behind them are asked for. */
export const PersonsFieldInput = component<SearchableFieldInputProps>('tavrikPersonsFieldInput', (props, scope) => {
  const { element$, value$, onChange, label$ } = props
  const dialogs = scope.service('TavrikUiDialogService')
  const store = scope.service('TavrikStore')
  const ids$ = scope.DistinctObservableValue(() => value$.getValue()?.persons ?? [])
  const loaded$ = scope.AsyncComputedObservableValue(
    [ids$],
    async ids => {
      const known = (peek(value$)?.persons_sort ?? []) as PublicUser[]
      const isKnown = ids.every(id => known.some(user => user.id === id))
      return isKnown
        ? known
        : ((await store
            .users()
            .loadByIds(ids)
            .catch(() => known)) as readonly PublicUser[])
    },
    null as readonly PublicUser[] | null,
  )
  const findPerson = (id: number) =>
    [...(loaded$.getValue() ?? []), ...((value$.getValue()?.persons_sort ?? []) as PublicUser[])].find(
      user => user.id === id,
    )
  const people = () => ids$.getValue().flatMap(id => findPerson(id) ?? [])
  /** Somebody who is gone can still be taken out. */
  const drawPerson = (id: number) => {
    const user = findPerson(id)
    const name = user ? faceOf(user).name : text('UNKNOWN_USER')
    return (
      <Picked key={id} name={name} onRemove={() => set(peek(ids$).filter(other => other !== id))}>
        {user && <Avatar {...faceOf(user)} isDecoration />}
      </Picked>
    )
  }
  /** By their ids: somebody whose record did not load stays. */
  const set = (persons: readonly number[], added: readonly PublicUser[] = []) => {
    const known = [...people(), ...added].filter(({ id }) => persons.includes(id))
    const value = { ...peek(value$), persons: [...persons], persons_sort: known }
    value$.setValue(value)
    onChange(value)
  }
  const add = (user: PublicUser) => set([...(isSingle() ? [] : peek(ids$)), user.id], [user])
  const isSingle = () => element$.getValue().elementData?.multiple === false
  const pick = () =>
    dialogs.createDialog(
      'SelectPersonDialog',
      {
        listId: element$.getValue().listId,
        excludedUserIds: peek(ids$),
        showAddMember: false,
        ...(peek(props.isSearched$) && { namedIn: peek(element$) }),
      },
      { mode: 'dropdown' },
    )
  return () => (
    <fieldset class="tavrik-field-input" aria-label={label$.getValue() ?? element$.getValue().name}>
      {loaded$.getValue() && ids$.getValue().map(drawPerson)}
      {!props.isDisabled$.getValue() && (
        <DialogToggle opens={pick} onResult={user => add(user as PublicUser)} choosesSeveral={!isSingle()}>
          <Button size="s" icon="plus">
            {props.placeholder$.getValue() ?? text('CONTROLS.PERSONS.CHOOSE')}
          </Button>
        </DialogToggle>
      )}
    </fieldset>
  )
})
