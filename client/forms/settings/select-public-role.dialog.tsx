import { peek, text } from '#client/core'
import { type Choices, DialogHeader, defineDialog, OptionList } from '#client/ui'
import type { List } from '#contract/lists'
import { type Role, roles } from '#shared/people/roles'

const offered: readonly Role[] = [
  roles.writeOnlyListUser,
  roles.readOnlyListUser,
  roles.commentOnlyListUser,
  roles.listContributor,
  roles.listUser,
]

/** What everybody may do who has the link of a list. */
export const SelectPublicRoleDialog = defineDialog<{ list: List }, Role>(
  'SelectPublicRoleDialog',
  { size: 'small', isForm: false },
  ({ list$ }, _, $dialog) => {
    const present = peek(list$).publicAccess?.roleId
    const choices: Choices<Role> = {
      options: offered,
      key: 'id',
      getTitleForOption: ({ translateId }) => text(translateId),
      getSubTitleForOption: ({ descriptionTranslateId }) => text(descriptionTranslateId),
    }
    return () => (
      <>
        <DialogHeader title={text('PUBLIC_ACCESS')} />
        <OptionList
          choices={choices}
          options={offered}
          label={text('PUBLIC_ACCESS')}
          isSelected={role => role?.id === present}
          onPress={role => void (role && $dialog.finish(role))}
          onCreate={() => {}}
        />
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    SelectPublicRoleDialog: typeof SelectPublicRoleDialog
  }
}
