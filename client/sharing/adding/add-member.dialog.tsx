import { anyStringMatches, load, ObservableValue, peek, text } from '#client/core'
import { Avatar, type Choices, DialogHeader, defineDialog, faceOf, OptionList } from '#client/ui'
import type { User } from '#contract/users'
import { isEmailAddress } from '#shared/text/email-address'
import type { Invitation, SendInvitation } from './invite-member.dialog'

/** Somebody who is here already, or an invitation for somebody new. With `send` the one who was invited is there, too. */
export interface ChosenMember {
  user?: User
  invite?: Invitation
}

interface AddMemberInput {
  title: string
  /** Into which new people may be invited as well. */
  organizationId?: number | null
  /** They are shown, and can't be picked. */
  disabledUserIds: readonly number[]
  initialSearch?: string
  send?: SendInvitation
}

/** In milliseconds, after the last key. */
const searchPause = 300

export const AddMemberDialog = defineDialog<AddMemberInput, ChosenMember>(
  'AddMemberDialog',
  { size: 'small', isForm: false },
  (props, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const canInvite = scope.service('appConfig').get('supportsInvitingNewUsers')
    const disabled = new Set(peek(props.disabledUserIds$))
    const query$ = ObservableValue((peek(props.initialSearch$) ?? '').trim())
    /** What was found, and for which words. */
    const found$ = ObservableValue<{ query: string; users: readonly User[] }>({ query: '', users: [] })
    const search = load(scope, [scope.DebouncedObservableValue(query$, searchPause)], async typed => {
      const query = typed.trim()
      return { query, users: await store.users().search({ query, includeSelf: true }) }
    })
    scope.own(search.state$.stream(state => state.at === 'loaded' && found$.setValue(state.value)))

    const isNamed = (query: string) => (user: User) => anyStringMatches([user.fullname, user.username], query)
    // Enter takes the first: that must not be somebody who was found for other words.
    const users$ = scope.ComputedObservableValue(() => {
      const query = query$.getValue().trim()
      const found = found$.getValue()
      return found.query === query ? found.users : found.users.filter(isNamed(query))
    })

    async function invite(): Promise<void> {
      const query = peek(query$).trim()
      // No name has this sign: a mistyped address is mended where addresses stand.
      const known = query.includes('@') ? { email: query } : { name: query }
      const invited = await dialogs.show(
        'InviteMemberDialog',
        { ...known, organizationId: peek(props.organizationId$), send: props.send },
        { containerKey: $dialog.containerKey },
      )
      if (invited) void $dialog.finish(invited)
    }
    const choices: Choices<User> = {
      options: [],
      key: 'id',
      getTitleForOption: user => faceOf(user).name,
      getSubTitleForOption: user => (disabled.has(user.id) ? text('SHARING.IS_MEMBER') : user.username),
      drawIconForOption: user => <Avatar {...faceOf(user)} size="m" isDecoration />,
      isOptionDisabled: user => disabled.has(user.id),
      // One press lets them in.
      groupBy: () => 'all',
      getTitleForGroup: () => '',
      getHintForGroup: () => (peek(props.organizationId$) === undefined ? null : text('SHARING.BECOMES_ADMINISTRATOR')),
      get createButtonText() {
        const name = query$.getValue().trim()
        return name
          ? text('ADD_MEMBER_DIALOG.INVITE_MEMBER_WITH_NAME', { name })
          : text('ADD_MEMBER_DIALOG.INVITE_MEMBER')
      },
      /**
       * Whoever has the address is here already. People who come a moment later would take its place under the pointer, and
       * one press lets them in.
       */
      get createOption() {
        const query = query$.getValue().trim()
        const isFound = isEmailAddress(query) && users$.getValue().length > 0
        const isTooEarly = search.isLoading$.getValue() && !query
        return canInvite && !isFound && !isTooEarly ? () => Promise.reject() : undefined
      },
    }
    return () => (
      <>
        <DialogHeader title={props.title$.getValue()} />
        <OptionList
          choices={choices}
          options={users$.getValue()}
          label={text('SHARING.NAME_OR_EMAIL')}
          hasSearch
          query$={query$}
          isSearching={search.isLoading$.getValue()}
          hasFailed={search.failure$.getValue() !== undefined}
          emptyText={text('SHARING.KNOWS_NOBODY')}
          isSelected={() => false}
          onPress={user => void (user && $dialog.finish({ user }))}
          onCreate={() => void invite()}
        />
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    AddMemberDialog: typeof AddMemberDialog
  }
}
