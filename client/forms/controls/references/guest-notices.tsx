import { nameInSentence, text } from '#client/core'
import { Notice } from '#client/ui'
import type { List } from '#contract/lists'
import type { FormControl } from '#shared/forms/controls'
import { findRole } from '#shared/people/roles'

/** What guests of a published form can't do: the list that a question is about has a public access of its own. */
export function guestNotices(formList: List | undefined, target: List, control: FormControl) {
  if (!formList?.isPublic) return null
  const permissions = findRole(target.publicAccess?.roleId)?.permissions
  const isMaking = Boolean(control.formViewUUID || control.allowCreation)
  const named = { entries: nameInSentence(target, 2), list: target.name }
  return (
    <>
      {control.allowSearch && !permissions?.includes('getListEntries') && (
        <Notice kind="warning">{text('FORM.SETTINGS.GUESTS_CANT_PICK', named)}</Notice>
      )}
      {isMaking && !permissions?.includes('createListEntries') && (
        <Notice kind="warning">{text('FORM.SETTINGS.GUESTS_CANT_MAKE', named)}</Notice>
      )}
    </>
  )
}
