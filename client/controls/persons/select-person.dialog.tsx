import { peek, text } from '#client/core'
import { Avatar, type Choices, DialogHeader, defineDialog, faceOf, OptionList } from '#client/ui'
import type { List, ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import { describeAbsence, describeReading } from './absence'
import { findInvitation } from './invite-person'
import { searchPeople } from './search-people'

export interface SelectPersonInput {
  /** Among the people of this list; absent: among everybody whom the user knows. */
  listId?: number
  /** Usually those who are chosen already. */
  excludedUserIds?: readonly number[]
  showAddMember?: boolean
  /** To look for entries: those whom this field names are offered also after they have left the list. */
  namedIn?: ListElement
}

export interface AddListMemberInput {
  list: List
  search?: string
  /** Where it opens: as a further page of this dialog, or below this element. */
  containerKey?: string
  toggleElement?: Element
}

declare module '#client/shell' {
  interface Hooks {
    /** Invites somebody into a list and answers with them. Where a product has none, nobody is invited from here. */
    addListMember: () => (given: AddListMemberInput) => Promise<User | undefined>
  }
}

/** One person. Answers with their record. */
export const SelectPersonDialog = defineDialog<SelectPersonInput, User>(
  'SelectPersonDialog',
  { title: () => text('CONTROLS.PERSONS.ASSIGN_MEMBER'), size: 'small', isForm: false },
  ({ listId$, excludedUserIds$, showAddMember$, namedIn$ }, scope, $dialog) => {
    const listId = peek(listId$)
    const { users$, isLoading$, isOutdated$, hasFailed$, query$ } = searchPeople(scope, {
      listId,
      excludedUserIds: peek(excludedUserIds$),
      namedIn: peek(namedIn$),
    })
    const invite = peek(showAddMember$) === false ? undefined : findInvitation(scope, listId)

    const choose = (user: User | null | undefined) => void (user && $dialog.finish(user))
    const choices: Choices<User> = {
      options: [],
      key: 'id',
      getTitleForOption: user => faceOf(user).name,
      getSubTitleForOption: user =>
        describeAbsence(user) ?? (peek(namedIn$) ? undefined : describeReading(user)) ?? user.username,
      drawIconForOption: user => <Avatar {...faceOf(user)} isDecoration />,
      ...(invite && {
        createOption: () => Promise.reject(),
        createButtonText: text('CONTROLS.PERSONS.ADD_MEMBER'),
      }),
    }
    return () => (
      <>
        <DialogHeader title={text('CONTROLS.PERSONS.ASSIGN_MEMBER')} />
        <OptionList
          choices={choices}
          options={users$.getValue()}
          label={text('CONTROLS.PERSONS.ASSIGN_MEMBER')}
          hasSearch
          query$={query$}
          isSearching={isLoading$.getValue()}
          isOutdated={isOutdated$.getValue()}
          hasFailed={hasFailed$.getValue()}
          emptyText={text('CONTROLS.PERSONS.NOBODY_FOUND')}
          isSelected={() => false}
          onPress={choose}
          onCreate={() => void invite?.(peek(query$), $dialog.containerKey).then(choose)}
        />
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    SelectPersonDialog: typeof SelectPersonDialog
  }
}
