/** What can be done with one activity, from its row and from its details. */
import { copyToClipboardWithToast, type Observable, peek, type Scope, text } from '#client/core'
import { isConfirmed, type MenuItems } from '#client/ui'
import type { Activity } from '#contract/activities'
import { mayModerateComments } from '#shared/activities/comments'
import { isComment } from '#shared/activities/feed'
import { canBeUndone, planChecklistUndo, planValueUndo } from '#shared/activities/undo-change'
import type { ActivityMode } from '#shared/constants/data-model/activities'
import { TavrikError } from '#shared/errors/errors'
import { isWorkspacePrivateChat } from '#shared/lists/resource-types'
import type { Permission } from '#shared/people/roles'
import { commentAccessor } from '../chats/comment-accessor'

/**
 * The caller supplies what happens in its own elements. Without `open` the details item is left
 * out of the menu.
 */
export interface ActionsContext {
  modus: ActivityMode
  /** Begins an answer. Without it none is offered. */
  reply?: ((activity: Activity) => void) | undefined
  /** Begins to edit the comment where it stands. */
  edit?: () => void
  /** Shows more of it. */
  open?: () => void
}

/**
 * The checks read activity$ afresh on each call, so they follow a comment that is edited or
 * deleted meanwhile. What writes or copies reads it with peek when it runs.
 */
export function makeActivityActions(scope: Scope, activity$: Observable<Activity>, context: ActionsContext) {
  const store = scope.service('TavrikStore')
  const access = scope.service('UserAccessService')
  // Taken once: activity$ may change its value but has to stay in the same list or workspace, as
  // the permission checks and accessors below keep using these ids.
  const { listId, workspaceId } = peek(activity$)
  // The list decides where there is one, otherwise the workspace. With listId 7, canEdit asks for
  // updateListActivities in list 7 and does not look at the workspace permission.
  const may = (inList: Permission, inWorkspace: Permission): boolean =>
    access.hasPermissionsInResource(
      listId ? { listId, permissions: [inList] } : { workspaceId, permissions: [inWorkspace] },
    )
  const isOwn = () => scope.service('TavrikActivityService').isOwn(activity$.getValue())
  // A comment without an id is drawn as unsent by CommentRow, and deprecated_at marks a deleted
  // one. Neither can be edited or deleted.
  const isStored = () => activity$.getValue().id !== undefined && !activity$.getValue().deprecated_at
  const isOwnComment = () => isComment(activity$.getValue()) && isStored() && isOwn()
  // Who may only read by now wrote some of it when they might more.
  const canEdit = () => isOwnComment() && may('updateListActivities', 'updateWorkspaceActivities')
  const { allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
  const mayModerate = () => {
    // Without a workspaceId the key becomes NaN, which finds no workspace, so isPrivateChat is
    // false.
    const workspace = allWorkspacesById$.getValue()[workspaceId ?? Number.NaN]
    const isPrivateChat = !listId && workspace !== undefined && isWorkspacePrivateChat(workspace)
    const role = access.getRoleInResource(listId ? { listId } : { workspaceId })
    return mayModerateComments(role?.id, { isInList: Boolean(listId), isPrivateChat })
  }
  // Being the author stands in for the moderating role, not for the permission: the right to
  // deprecate is needed either way.
  const canRemove = () =>
    isComment(activity$.getValue()) &&
    isStored() &&
    (isOwn() || mayModerate()) &&
    may('deprecateListActivities', 'deprecateWorkspaceActivities')
  // Undoing writes to the entry and not to the activity, hence the permission for entries.
  const canUndo = () => canBeUndone(activity$.getValue()) && may('updateListEntries', 'updateListEntries')

  async function save(message: string): Promise<void> {
    const { uuid, message: before } = peek(activity$)
    // An emptied comment is left as it was, not deleted, and an unchanged one costs no dispatch.
    if (!message.trim() || message === before) return
    await store.dispatch(commentAccessor(store, { listId, workspaceId, uuid }).update({ message }))
  }

  async function remove(): Promise<boolean> {
    const question = scope.service('TavrikConfirmService').confirmDelete({
      title: text('ACTIVITIES.DELETE_COMMENT_CONFIRMATION.TITLE'),
      text: text('ACTIVITIES.DELETE_COMMENT_CONFIRMATION.TEXT'),
      okButtonText: text('BUTTONS.DELETE'),
    })
    // False tells the caller that nothing happened; ActivityDetailsDialog stays open on it.
    if (!(await isConfirmed(question))) return false
    const { uuid } = peek(activity$)
    await store.dispatch(commentAccessor(store, { listId, workspaceId, uuid }).deprecate())
    return true
  }

  // Plans the reverse change against what is stored now and leaves the dispatch to undo. The casts
  // count on an activity that has a list and an entry; menu and dialog ask canUndo before they
  // offer it.
  async function findChange() {
    const activity = peek(activity$)
    const entry = store.entry({ listId: listId as number, uuid: activity.listEntryUUID as string })
    // Checklist changes need no element: they are planned from the checklists the entry has now,
    // and an entry that loads as nothing counts as having none.
    if (activity.changedData && 'checklistItemsFrom' in activity.changedData) {
      return entry.updateChecklists(planChecklistUndo(activity, (await entry.load())?.checklists ?? []))
    }
    const elements = await store.elements({ listId: listId as number }).load()
    // The field may have been removed since the change. NOT_FOUND then becomes the message about
    // the missing field in undo.
    const element = elements.find(({ id }) => id === activity.elementId)
    if (!element) throw new TavrikError('NOT_FOUND')
    return entry.update(planValueUndo(activity, element, await entry.load()))
  }

  /** An ordinary change, which can be undone in its turn. */
  async function undo(): Promise<boolean> {
    try {
      // Both awaits stand inside the try, so a failed load, plan or dispatch ends in the toast and
      // in false instead of a rejection.
      await store.dispatch(await findChange())
      return true
    } catch (error) {
      const { key } = TavrikError.from(error)
      scope.service('ToastService').error(text('ACTIVITIES.UNDO_FAILED'), {
        message: text(key === 'NOT_FOUND' ? 'ACTIVITIES.UNDO_FIELD_GONE' : 'ACTIVITIES.UNDO_TRY_AGAIN'),
      })
      return false
    }
  }

  /** All that is told, with old and new values. */
  const write = (): string => {
    const activity = peek(activity$)
    // Empty for a comment without a message; itemsWith then leaves out the copy item.
    if (isComment(activity)) return activity.message ?? ''
    return scope.service('TavrikSharedActivityFormatter').writeActivity(activity, {
      modus: context.modus,
      detailed: true,
      shortenStrings: false,
      defaultValues: { to: text('ACTIVITIES.NOTHING') },
    })
  }
  const copy = () => void copyToClipboardWithToast(write(), scope.service('ToastService'))
  const canReply = () =>
    Boolean(context.reply) &&
    !activity$.getValue().deprecated_at &&
    may('createListActivities', 'createWorkspaceActivities')

  /** `more`: what else the place of the row offers. Deleting stays the last one. */
  const itemsWith = (more: MenuItems): MenuItems => {
    const activity = activity$.getValue()
    const isMessage = isComment(activity)
    // What is not allowed stays in the list as a falsy value, so test it with some(Boolean) and
    // not by its length. The line comes and goes with the delete item, so it is not left hanging
    // at the end.
    return [
      canReply() && {
        title: text(isMessage ? 'ACTIVITIES.REPLY' : 'ACTIVITIES.COMMENT_ON'),
        icon: isMessage ? 'corner-up-left' : 'message',
        onPress: () => context.reply?.(activity),
      },
      canEdit() && { title: text('ACTIVITIES.EDIT'), icon: 'pencil', onPress: () => context.edit?.() },
      canUndo() && { title: text('ACTIVITIES.UNDO_CHANGE'), icon: 'arrow-back-up', onPress: () => void undo() },
      write() !== '' && { title: text('BUTTONS.COPY_TEXT'), icon: 'copy', onPress: copy },
      !isMessage && context.open && { title: text('ACTIVITIES.DETAILS'), icon: 'info-circle', onPress: context.open },
      ...more,
      canRemove() && 'line',
      canRemove() && { title: text('BUTTONS.DELETE'), icon: 'trash', isDanger: true, onPress: () => void remove() },
    ]
  }
  const items = () => itemsWith([])
  return { items, itemsWith, save, remove, undo, copy, canEdit, canRemove, canUndo, canReply }
}
