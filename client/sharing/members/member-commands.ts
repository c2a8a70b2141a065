/** What can be done for one member. Each asks first where something is lost, and the page shows how it went. */
import { findOut, joinNames, joinSentences, peek, type Scope, text } from '#client/core'
import { loadLinkedElements, nameWorkedOut } from '#client/lists'
import type { Access } from '#contract/accesses'
import type { List } from '#contract/lists'
import type { User } from '#contract/users'
import { findRole } from '#shared/people/roles'
import { takesEntriesOnly } from '../publishing/say-published'
import { canBeRestricted, isRestricted } from '../restrictions/restrictions'
import { type PlaceMember, toListRoleId } from './members'
import { findRolesInside } from './roles-inside'
import type { SharedPlace } from './shared-place'

/**
 * The commands share the place and the services through this closure. Those that ask first reject
 * when the question is cancelled, so callers have to take up that rejection.
 */
export function memberCommands(scope: Scope, place: SharedPlace, containerKey: string | undefined) {
  const store = scope.service('TavrikStore')
  const confirming = scope.service('TavrikConfirmService')
  const toasts = scope.service('ToastService')
  const dialogs = scope.service('TavrikUiDialogService')
  // A group has no user and therefore never counts as oneself, even for somebody who is in it.
  const isMe = ({ user }: PlaceMember) =>
    user !== undefined && user.id === scope.service('AuthenticationService').getCurrentUserId()
  const nameOfPlace = () => peek(place.record$).name

  const nameOfRole = (roleId: string) => text(findRole(roleId)?.translateId ?? 'SHARING.ROLE')
  // An empty answer means that nothing was found inside, undefined that it could not be found out.
  // Callers must keep the two apart. A list has nothing inside, so it gets the empty answer
  // without a request.
  const findInside = async ({ access }: PlaceMember) =>
    place.type === 'workspace' ? findOut(findRolesInside(scope, place.id, access), []) : []

  // The change comes first: if it fails or is cancelled, nothing is said about the lists inside.
  // The toasts afterwards are hints only, and the result is that of the change itself.
  async function changeRole(member: PlaceMember, roleId: string): Promise<unknown> {
    const changed = await changeRoleHere(member, roleId)
    const inside = await findInside(member)
    if (!inside) toasts.create({ title: text('SHARING.REST_UNKNOWN', { name: member.name }), showOkayButton: true })
    // Roles of folders and of lists have different ids, so both sides are turned into list roles
    // before they are compared. With readOnlyWorkspaceUser chosen for the folder, a listAdmin
    // inside is reported, while an access that comes to the same list role is left out.
    const others = (inside ?? []).filter(own => toListRoleId(own.roleId) !== toListRoleId(roleId))
    if (others.length)
      toasts.create({
        title: text('SHARING.OTHER_ROLE_INSIDE', {
          name: member.name,
          inside: joinNames(others.map(({ name, roleId }) => `${name} (${nameOfRole(roleId)})`)),
        }),
        message: text('SHARING.OTHER_ROLE_INSIDE_REASON'),
        showOkayButton: true,
      })
    return changed
  }
  async function changeRoleHere({ access, user, group }: PlaceMember, roleId: string): Promise<unknown> {
    // In a list, an inherited workspace role counts as the list role it amounts to. Choosing that
    // one again changes nothing and creates no access of its own.
    if (roleId === (place.type === 'list' ? toListRoleId(access.roleId) : access.roleId)) return undefined
    // What the list gets from around it stays as it is there: here the person gets an access of their own.
    if (place.type === 'list' && !place.isDirect(access))
      return user ? place.addUser(user, { roleId }) : group && place.addGroup(group, { roleId })
    // Without restrictions, or with a role that can carry them, the role alone is sent and
    // existing restrictions stay. Otherwise they have to go, which is asked first.
    if (!isRestricted(access) || canBeRestricted(roleId)) return place.update(access, { roleId })
    await confirming.confirm({
      title: text('ACCESS_ELEMENT_RESTRICTIONS_CONFIRMATION'),
      text: text('ACCESS_RESTRICTIONS_NOT_SUPPORTED_FOR_ROLE'),
      okButtonText: text('REMOVE_ACCESS_RESTRICTIONS'),
    })
    // Role and both restrictions change in one update, so the access is at no time saved with a
    // role that cannot carry them.
    return place.update(access, { roleId, elementRestrictions: null, entryRestrictions: null })
  }

  /**
   * The access from around this place, which shows again when the one given here is taken away. Its role is missing for
   * those who may not read who is there: such an access may be there or not.
   */
  async function findOuterAccess({ access }: PlaceMember) {
    // Something can show again only behind an access given here, and only while the place lets in
    // those from around it. In other cases there is no request.
    const outer = place.isDirect(access) && place.isIncluding() ? peek(place.outer$) : undefined
    if (!outer) return undefined
    const loading = store
      .workspaceAccesses({ workspaceId: outer.id })
      .load({ includeParentAccesses: Boolean(outer.visibility) })
    const accesses = await findOut<readonly Access[] | undefined>(loading, undefined)
    // Gives three different answers: undefined when nothing shows again, an outer name without a
    // role when the accesses could not be read, and both when the access was found.
    if (!accesses) return { outer: outer.name, role: undefined }
    const found = accesses.find(({ userId, groupId }) => userId === access.userId && groupId === access.groupId)
    const role = found && findRole(found.roleId)
    return role && { outer: outer.name, role: text(role.translateId) }
  }
  /** Sums over the list stand in others, for whoever sees those. */
  async function explainSums({ name }: PlaceMember): Promise<string> {
    if (place.type !== 'list') return ''
    const injector = scope.service('Injector')
    const listId = place.id
    const elements = await findOut(loadLinkedElements(injector, listId), [])
    if (!elements) return text('SHARING.REST_UNKNOWN', { name })
    // Fields of the linked lists are needed to follow the formulas, but only those of this list
    // are the source whose results are looked for elsewhere.
    const from = elements.filter(element => element.listId === listId)
    const told = nameWorkedOut(injector, { listId, elements, from })
    return told.length ? text('SHARING.STILL_TOLD', { fields: joinNames(told) }) : ''
  }
  // True for a public list unless it only takes entries. A workspace is never open in this sense.
  function isOpenToStrangers(): boolean {
    const list = place.type === 'list' && (peek(place.record$) as List | undefined)
    return list ? list.isPublic === true && !takesEntriesOnly(list) : false
  }
  async function remove(member: PlaceMember): Promise<unknown> {
    const values = { name: member.name, place: nameOfPlace() }
    // Nothing is looked up for somebody who leaves, as the question they get mentions neither the
    // outer place nor the lists inside.
    const kept = isMe(member) ? undefined : await findOuterAccess(member)
    // For a group the name of the outer place is enough, whether or not its access was found
    // there. For a person it is named only if findOuterAccess gave an answer.
    const outer = member.group && place.isIncluding() ? peek(place.outer$)?.name : kept?.outer
    const inside = isMe(member) ? [] : await findInside(member)
    // The lists inside go before the outer place, and the plain question comes last. All three
    // give way below to a role known to show again from around the place.
    const loss = inside?.length
      ? text('SHARING.CONFIRM_REMOVAL_AROUND', { ...values, inside: joinNames(inside.map(({ name }) => name)) })
      : outer
        ? text('SHARING.CONFIRM_REMOVAL_OF_GROUP', { ...values, outer })
        : text('SHARING.CONFIRM_REMOVAL', values)
    // Everything is looked up before the question opens, so its text is complete. Cancelling
    // rejects here and the removal below is not reached. An empty list of inside accesses still
    // leads to explainSums; only undefined says that the rest is unknown.
    await confirming.confirmDelete(
      isMe(member)
        ? {
            title: text('SHARING.LEAVE_TITLE', values),
            text: text('SHARING.LEAVE_TEXT'),
            okButtonText: text('SHARING.LEAVE'),
          }
        : {
            title: text('REMOVE_MEMBER', values),
            text: joinSentences([
              kept?.role ? text('SHARING.CONFIRM_REMOVAL_HERE', { ...values, ...kept }) : loss,
              isOpenToStrangers() && text('SHARING.STILL_PUBLIC'),
              inside ? await explainSums(member) : text('SHARING.REST_UNKNOWN', values),
            ]),
            okButtonText: text('SHARING.REMOVE'),
          },
    )
    return place.remove(member.access)
  }

  async function transfer(user: User): Promise<unknown> {
    const values = { user: user.fullname, place: nameOfPlace() }
    await confirming.confirm({
      title: text('TRANSFER_OWNERSHIP_DIALOG.HEADING', values),
      text: text('TRANSFER_OWNERSHIP_DIALOG.CONFIRM', values),
      okButtonText: text('TRANSFER_OWNERSHIP_DIALOG.SUBMIT'),
    })
    // Success is told only after the transfer has gone through; a failure goes on to the caller.
    await place.transferTo(user)
    return toasts.success(text('TRANSFER_OWNERSHIP_DIALOG.SUCCESS', values))
  }

  /** Somebody who was imported has no address: they get one, or somebody else takes their place. */
  async function inviteOrReplace(user: User): Promise<unknown> {
    // Invites the user that already exists, by id, with the name and address entered in the
    // dialog. Both dialogs below get this same function.
    const send = ({ name, email }: { name: string; email: string }) =>
      store.dispatch(store.user({ id: user.id }).invite({ name, email }), {
        waitForServerResponse: true,
        manualErrorHandling: true,
      })
    if (place.type === 'workspace')
      return dialogs.show('InviteMemberDialog', { name: user.fullname, send }, { containerKey })
    const chosen = await dialogs.show(
      'AddMemberDialog',
      {
        title: text('SHARE_DIALOG.ACTIONS.INVITE_OR_REPLACE'),
        initialSearch: user.fullname,
        disabledUserIds: [user.id],
        send,
      },
      { containerKey },
    )
    // An invitation has already gone out through send. Only a chosen user who was not invited
    // takes the other's place, and the search excludes the one to be replaced.
    return (
      chosen?.user &&
      !chosen.invite &&
      store.dispatch(
        store.listUsers({ listId: place.id }).replace({ userId: user.id, replacementUserId: chosen.user.id }),
      )
    )
  }

  async function inviteAgain({ id, fullname }: User): Promise<void> {
    const title = text('ADD_MEMBER_DIALOG.INVITE_MEMBER_WITH_NAME', { name: fullname })
    // Stands outside the try, so a cancelled question is not reported as a mail that failed.
    await confirming.confirm({
      title,
      text: text('RESEND_INVITATION_CONFIRMATION'),
      okButtonText: text('ADD_MEMBER_DIALOG.SEND_INVITATION'),
    })
    try {
      await toasts.createSpinner(store.resendInvitationEmail({ userId: id }), { title })
      toasts.success(text('SHARING.MAIL_SENT'))
    } catch (error) {
      // A failed mail ends here with a toast, so the promise still resolves for the caller.
      console.error('An invitation was not sent again', error)
      toasts.error(text('SHARING.MAIL_NOT_SENT'), { message: text('SENDING.TRY_LATER') })
    }
  }

  return { isMe, changeRole, remove, transfer, inviteOrReplace, inviteAgain }
}
export type MemberCommands = ReturnType<typeof memberCommands>
