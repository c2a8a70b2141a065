/*
 * Adds editing in place to the actions of makeActivityActions. isEditable hands its element to
 * inlineEdit and remembers it, so that edit, called from a menu or a button, can start the editor
 * there. When the editor ends with a changed text, save stores it and then awaits onSaved.
 */
import { directive, type Observable, peek, type Scope } from '#client/core'
import { inlineEdit, inlineEditOf } from '#client/ui'
import type { Activity } from '#contract/activities'
import { offerPeople } from '../composer'
import { type ActionsContext, makeActivityActions } from './activity-actions'

interface CommentContext extends Omit<ActionsContext, 'edit'> {
  onSaved?: () => Promise<unknown>
}

/** What can be done with a comment whose author changes it where it stands: `isEditable` goes to the element of its text. */
export function makeCommentActions(
  scope: Scope,
  activity$: Observable<Activity>,
  { onSaved, ...context }: CommentContext,
) {
  // Undefined until isEditable has met its element; until then edit has nothing to start.
  let textElement: HTMLElement | undefined
  const edit = () => inlineEditOf(textElement)?.start()
  const actions = makeActivityActions(scope, activity$, { ...context, edit })
  async function save(message: string): Promise<void> {
    await actions.save(message)
    await onSaved?.()
  }
  const edits = inlineEdit(scope, {
    on: 'none',
    multiline: true,
    confirmResetOnEscape: true,
    assist: offerPeople(scope, activity$),
    // canEdit is asked at the start too, since the permission may have changed after the menu was
    // drawn.
    onEditStart: () => actions.canEdit() && { value: peek(activity$).message ?? '' },
    onEditEnd: ({ newValue, oldValue }) => (newValue === oldValue ? undefined : save(newValue)),
  })
  const isEditable = directive((element: HTMLElement) => {
    textElement = element
    return edits(element)
  })
  return { ...actions, edit, isEditable }
}
