import type { AddListMemberInput } from '#client/controls'
import { type Scope, text } from '#client/core'
import type { User } from '#contract/users'
import { openSharedPlace } from '../members/shared-place'

/** From where people pick somebody who is not in the list yet. Answers with who has access then. */
export async function addListMember(
  page: Scope,
  { list, search, containerKey, toggleElement }: AddListMemberInput,
): Promise<User | undefined> {
  const scope = page.child('adding a member')
  try {
    const place = openSharedPlace(scope, { list })
    const accesses = await place.loadAccesses().catch(() => [])
    const chosen = await scope.service('TavrikUiDialogService').show(
      'AddMemberDialog',
      {
        title: text('ADD_MEMBER'),
        initialSearch: search,
        organizationId: place.getOrganizationId(),
        disabledUserIds: accesses.flatMap(({ userId }) => userId ?? []),
        send: place.invite,
      },
      toggleElement ? { mode: 'dropdown', toggleElement } : { containerKey },
    )
    if (chosen?.user && !chosen.invite) await place.addUser(chosen.user)
    return chosen?.user
  } finally {
    scope.end()
  }
}
