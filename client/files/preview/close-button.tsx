import { text } from '#client/core'
import { Button, type DialogHandle } from '#client/ui'

/** Looking at a file leaves nothing to cancel. */
export const CloseButton = ({ $dialog }: { $dialog: Pick<DialogHandle, 'cancel' | 'reasonsToClose'> }) => (
  <Button
    kind="quiet"
    icon="x"
    label={text('UI.DIALOG.CLOSE')}
    onPress={() => void $dialog.cancel($dialog.reasonsToClose.cancelButtonClicked)}
  />
)
