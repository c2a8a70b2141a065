import { uniqBy } from 'es-toolkit'
import { device, type Observable, ObservableValue, peek, text } from '#client/core'
import { Avatar, type Choices, DialogHeader, defineDialog, OptionList } from '#client/ui'
import type { PublicUser } from '#contract/accounts'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import { cellContextAround } from '../cell-context'
import { readValue, valuesFor } from '../field-view'
import { faceOf } from './faces'
import { searchPeople } from './search-people'
import { withPerson } from './with-person'

export interface PersonsElementControlInput {
  list: List
  element: ListElement
  entry: ListEntry
}

/** The people of one value, over its cell: those who are chosen stand first. Each press is saved at once. */
export const PersonsElementControlDialog = defineDialog<PersonsElementControlInput, null>(
  'PersonsElementControlDialog',
  { size: 'small', isForm: false },
  ({ list$, element$, entry$ }, scope, $dialog) => {
    const [element, given] = [peek(element$), peek(entry$)]
    const shown$ = ObservableValue<ListEntry>(given)
    const accessor = scope.service('TavrikStore').entry({ listId: given.listId, uuid: given.uuid })
    scope.own(accessor.subscribe(entry => shown$.setValue(entry)))
    const context$ = cellContextAround(scope, list$ as Observable<List>)
    const { users$, isLoading$, query$ } = searchPeople(scope, element.listId)
    if ($dialog.mode === 'dropdown' && !device.isPhone) $dialog.setHeaderVisibility(false)
    const isSingle = element.elementData?.multiple === false

    const idsOf = () => readValue(shown$.getValue(), element, 'persons') ?? []
    /** In the place that they had when this opened: nobody jumps away under the pointer. */
    const first = (readValue(given, element, 'persons_sort') ?? []) as PublicUser[]
    const offered = () =>
      query$.getValue().trim()
        ? users$.getValue()
        : uniqBy([...(first as User[]), ...users$.getValue()], ({ id }) => id)
    const toggle = (user: User | null) => {
      if (!user) return
      const ids = idsOf()
      const persons = withPerson(element, ids, user.id) ?? ids.filter(id => id !== user.id)
      void peek(context$).save(given, valuesFor(element, { persons }))
      if (isSingle) void $dialog.finish(null)
    }
    const choices: Choices<User> = {
      options: [],
      key: 'id',
      getTitleForOption: user => faceOf(user).name,
      drawIconForOption: user => <Avatar {...faceOf(user)} isDecoration />,
    }
    return () => (
      <>
        <DialogHeader title={element.name} />
        <OptionList
          choices={choices}
          options={offered()}
          label={element.name}
          isMultiple={!isSingle}
          hasSearch
          query$={query$}
          isSearching={isLoading$.getValue()}
          emptyText={text('CONTROLS.PERSONS.NOBODY_FOUND')}
          isSelected={user => user !== null && idsOf().includes(user.id)}
          onPress={toggle}
          onCreate={() => {}}
        />
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    PersonsElementControlDialog: typeof PersonsElementControlDialog
  }
}
