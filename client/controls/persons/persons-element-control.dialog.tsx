import { uniqBy } from 'es-toolkit'
import { device, type Observable, ObservableValue, peek, text } from '#client/core'
import { Avatar, type Choices, DialogHeader, defineDialog, faceOf, OptionList, type OverCell } from '#client/ui'
import type { UserWithAccess } from '#contract/accesses'
import type { PublicUser } from '#contract/accounts'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import { cellContextAround } from '../cell-context'
import { type CellContext, readValue, valuesFor } from '../field-view'
import { describeAbsence, describeReading } from './absence'
import { findInvitation } from './invite-person'
import { searchPeople } from './search-people'
import { withPerson } from './with-person'

export interface PersonsElementControlInput {
  list: List
  element: ListElement
  entry: ListEntry
  /** Over a cell: whether Tab leads on to the next one. */
  onTab?(): boolean
}

/** The people of one value, over its cell: those who are chosen stand first. Each press is saved at once. */
export const PersonsElementControlDialog = defineDialog<PersonsElementControlInput, null>(
  'PersonsElementControlDialog',
  { size: 'small', isForm: false },
  ({ list$, element$, entry$, onTab }, scope, $dialog) => {
    const element = peek(element$)
    const given = peek(entry$)
    const idsOf = (entry: ListEntry): readonly number[] => readValue(entry, element, 'persons') ?? []
    const ids$ = ObservableValue(idsOf(given))
    let stored = peek(ids$)
    /** While changes are on their way, what the store tells is older than what was pressed here. */
    let saving = 0
    /** What waits until this closes: whoever sees only their own entries would lose this one before it is handed over. */
    let handOver: { seen: readonly number[]; save: CellContext['save'] } | undefined
    const follow = () => saving || handOver || ids$.setValue(stored)
    const accessor = scope.service('TavrikStore').entry({ listId: given.listId, uuid: given.uuid })
    scope.own(
      accessor.subscribe(entry => {
        stored = idsOf(entry)
        follow()
      }),
    )
    const context$ = cellContextAround(scope, list$ as Observable<List>)
    const { users$, isLoading$, isOutdated$, hasFailed$, query$ } = searchPeople(scope, { listId: element.listId })
    const invite = findInvitation(scope, element.listId)
    if ($dialog.mode === 'dropdown' && !device.isPhone) $dialog.setHeaderVisibility(false)
    const isSingle = element.elementData?.multiple === false
    const overCell: OverCell = {
      leave(choose) {
        if (!onTab()) return false
        choose()
        void $dialog.finish(null)
        return true
      },
      close: () => void $dialog.finish(null),
      leadsOn: true,
    }

    /** In the place that they had when this opened: nobody jumps away under the pointer. */
    const first = (readValue(given, element, 'persons_sort') ?? []) as PublicUser[]
    const joined$ = ObservableValue<readonly User[]>([])
    const offered = () =>
      query$.getValue().trim()
        ? users$.getValue()
        : uniqBy([...(first as User[]), ...joined$.getValue(), ...users$.getValue()], ({ id }) => id)
    const ownId = scope.service('AuthenticationService').getCurrentUserId()
    const losesSight = (persons: readonly number[]): boolean => {
      if (ownId === undefined || !stored.includes(ownId) || persons.includes(ownId)) return false
      const self = (peek(users$) as readonly (User & Partial<UserWithAccess>)[]).find(({ id }) => id === ownId)
      // As long as that is not known, it may be so.
      return self ? Boolean(self.access?.entryRestrictions) : peek(isLoading$)
    }
    scope.own(isLoading$.onChange(() => handOver && !losesSight(peek(ids$)) && void save([...peek(ids$)])))
    scope.own(() => {
      if (!handOver) return
      const { seen, save } = handOver
      void save(given, {
        ...valuesFor(element, { persons: [...peek(ids$)] }),
        seen: valuesFor(element, { persons: [...seen] }),
      })
    })
    async function save(persons: number[]): Promise<void> {
      const before = handOver?.seen ?? peek(ids$)
      const seen = valuesFor(element, { persons: [...before] })
      ids$.setValue(persons)
      handOver = losesSight(persons) ? { seen: before, save: peek(context$).save } : undefined
      if (handOver) return
      saving++
      try {
        await peek(context$).save(given, { ...valuesFor(element, { persons }), seen })
      } finally {
        saving--
        follow()
      }
    }
    const toggle = (user: User | null) => {
      if (!user) return
      const ids = peek(ids$)
      void save(withPerson(element, ids, user.id) ?? ids.filter(id => id !== user.id))
      if (isSingle) void $dialog.finish(null)
    }
    const join = (user: User | undefined) => {
      if (!user) return
      // The people of the list were asked for before.
      joined$.setValue([...peek(joined$), user])
      query$.setValue('')
      if (!peek(ids$).includes(user.id)) toggle(user)
    }
    const choices: Choices<User> = {
      options: [],
      key: 'id',
      getTitleForOption: user => faceOf(user).name,
      getSubTitleForOption: user => describeAbsence(user) ?? describeReading(user),
      drawIconForOption: user => <Avatar {...faceOf(user)} isDecoration />,
      ...(invite && {
        createOption: () => Promise.reject(),
        createButtonText: text('CONTROLS.PERSONS.ADD_MEMBER'),
      }),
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
          isOutdated={isOutdated$.getValue()}
          hasFailed={hasFailed$.getValue()}
          emptyText={text('CONTROLS.PERSONS.NOBODY_FOUND')}
          isSelected={user => user !== null && ids$.getValue().includes(user.id)}
          onPress={toggle}
          overCell={overCell}
          onCreate={() => void invite?.(peek(query$), $dialog.containerKey).then(join)}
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
