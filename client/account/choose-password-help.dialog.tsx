import { text } from '#client/core'
import { DialogContent, defineDialog, ListRow, ListSection } from '#client/ui'

/** What a new password has to be. */
export const ChoosePasswordHelpDialog = defineDialog(
  'ChoosePasswordHelpDialog',
  { isForm: false, size: 'small', title: () => text('PROFILE.SETTINGS.PASSWORD.TITLE') },
  () => () => (
    <DialogContent>
      <ListSection>
        <ListRow title={text('PASSWORD_REQUIREMENTS')} subTitle={text('ACCOUNT.PASSWORD_ADVICE')} />
      </ListSection>
    </DialogContent>
  ),
)

declare module '#client/ui' {
  interface Dialogs {
    ChoosePasswordHelpDialog: typeof ChoosePasswordHelpDialog
  }
}
