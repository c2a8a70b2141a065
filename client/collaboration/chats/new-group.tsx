/** What a new group chat and a new meeting have in common: a name, the people, and a group chat that holds them. */
import './chat-list.css'
import { sortBy } from 'es-toolkit'
import type { ComponentChildren } from 'preact'

import { anyStringMatches, directive, ObservableValue, peek, type Scope, text } from '#client/core'
import { describeError } from '#client/shell'
import {
  CheckboxRow,
  DialogContent,
  type DialogHandle,
  DialogHeader,
  Form,
  faceOf,
  holdKeysOf,
  holdTypingForNextField,
  ListSection,
  Loaded,
  load,
  makeForm,
  NameField,
  Notice,
  Person,
  SearchField,
  typeKeys,
} from '#client/ui'
import type { Workspace } from '#contract/lists'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'

interface NewGroup {
  title: string
  submit: string
  name?: string | undefined
  organizationId?: number | null | undefined
  /** Below the name. */
  more?: ComponentChildren
  onCreated(workspace: Workspace): void
}

export function newGroup(scope: Scope, $dialog: DialogHandle<Workspace>, given: NewGroup) {
  const store = scope.service('TavrikStore')
  const ownId = scope.service('AuthenticationService').getCurrentUserId()
  const { selectedOrganizationId$ } = scope.service('SelectedOrganizationService')
  const { primaryOrganizationId$ } = scope.service('TavrikOrganizationService')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const name$ = ObservableValue(given.name ?? '')
  const query$ = ObservableValue('')
  const members$ = ObservableValue<readonly User[]>([])
  const failure$ = ObservableValue<TavrikError | undefined>(undefined)
  const form = makeForm(scope)
  /** The same at every attempt: one whose answer got lost has made the group all the same. */
  const uuid = createUUID()
  const people = load(scope, async () => {
    const all = (await store.users().loadAllCollaborators()) as readonly User[]
    return sortBy(
      all.filter(({ id }) => id !== ownId),
      [({ fullname }) => fullname.toLowerCase()],
    )
  })
  scope.own(store.users().onReloadNeeded(people.reload))
  const options = { waitForServerResponse: true, manualErrorHandling: true, addToUndoStack: false }
  /** Guests of an organization have their groups in their own. */
  function findOrganizationId() {
    const organizationId = given.organizationId ?? peek(selectedOrganizationId$)
    const isPermitted = hasPermissionsInResource({ organizationId, permissions: ['createChatInOrganization'] })
    return isPermitted ? organizationId : peek(primaryOrganizationId$)
  }

  $dialog.onConfirm(async resolve => {
    if (!form.check()) return
    failure$.setValue(undefined)
    // Whoever has named it goes on with the first words to all of them.
    const letTypingGo = holdTypingForNextField('', document.activeElement ?? undefined)
    try {
      const workspace = await store.dispatch(
        store.workspaces().create({
          uuid,
          name: peek(name$).trim(),
          resourceType: 'groupChat',
          parentWorkspaceId: null,
          organizationId: findOrganizationId(),
        }),
        options,
      )
      const accesses = store.workspaceAccesses({ workspaceId: workspace.id })
      const added = await Promise.allSettled(
        peek(members$).map(user =>
          store.dispatch(accesses.create({ uuid: createUUID(), userUUID: user.uuid }), options),
        ),
      )
      if (added.some(({ status }) => status === 'rejected'))
        scope.service('ToastService').error(text('CHATS.NOT_ALL_ADDED'), { message: text('CHATS.NOT_ALL_ADDED_TEXT') })
      given.onCreated(workspace)
      resolve(workspace)
    } catch (error) {
      letTypingGo()
      failure$.setValue(TavrikError.from(error))
    }
  })

  const toggle = (user: User) => {
    const members = peek(members$)
    const isIn = members.some(({ id }) => id === user.id)
    members$.setValue(isIn ? members.filter(({ id }) => id !== user.id) : [...members, user])
  }
  const findByName = (users: readonly User[]) =>
    users.filter(({ fullname }) => anyStringMatches([fullname], query$.getValue().trim().toLowerCase()))
  /** Enter ticks the first one that is found, and the next name can follow. */
  function tickFirst(event: KeyboardEvent): void {
    const search = event.target
    const state = peek(people.state$)
    if (event.key !== 'Enter' || event.isComposing || !(search instanceof HTMLInputElement) || !search.value) return
    event.preventDefault()
    if (state.at === 'loading') {
      const takeKeys = holdKeysOf(search, event)
      const areThere$ = scope.ComputedObservableValue(() => people.state$.getValue().at !== 'loading')
      ObservableValue.when(areThere$, () => void typeKeys(takeKeys()))
      return
    }
    const [first] = state.at === 'loaded' ? findByName(state.value) : []
    if (!first) return
    members$.setValue([...peek(members$).filter(({ id }) => id !== first.id), first])
    search.value = ''
    search.dispatchEvent(new Event('input', { bubbles: true }))
  }
  const ticksByEnter = directive((around: HTMLElement) => scope.listen(around, 'keydown', tickFirst))
  return () => {
    const failure = failure$.getValue()
    return (
      <>
        <DialogHeader title={given.title} submit={given.submit} />
        <DialogContent>
          <Form of={form} onSubmit={() => $dialog.submit()}>
            <NameField value$={name$} autofocus={{ onMobile: true }} />
            {given.more}
            {failure && <Notice kind="error">{describeError(failure)}</Notice>}
          </Form>
          <div class="tavrik-people-search" ref={ticksByEnter}>
            <SearchField value$={query$} placeholder={text('CHATS.SEARCH_PEOPLE')} />
          </div>
          <Loaded of={people}>
            {users => (
              <ListSection header={text('CHATS.PEOPLE')}>
                {findByName(users).map(user => (
                  <CheckboxRow
                    key={user.id}
                    title={<Person {...faceOf(user)} />}
                    value={members$.getValue().some(({ id }) => id === user.id)}
                    onChange={() => toggle(user)}
                  />
                ))}
              </ListSection>
            )}
          </Loaded>
        </DialogContent>
      </>
    )
  }
}
