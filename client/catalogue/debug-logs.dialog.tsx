import { copyToClipboardWithToast, peek } from '#client/core'
import { Button, DialogContent, defineDialog, List, ListRow, ListSection, SwitchRow } from '#client/ui'

/** The messages that this device has kept. */
export const DebugLogsDialog = defineDialog(
  'DebugLogsDialog',
  { title: 'Logs', isForm: false },
  (_, scope, $dialog) => {
    const { debugLogs$, debugLogsEnabled$, toggleDebugLogsEnabled } = scope.service('Logger')
    const copy = () =>
      void copyToClipboardWithToast(JSON.stringify(peek(debugLogs$), null, 2), scope.service('ToastService'))
    $dialog.setCloseHandler(({ reasonToClose, isSubmit, resolve, reject }) => {
      const { stateChange, inlineContainerDestroyed } = $dialog.reasonsToClose
      if (reasonToClose !== stateChange && reasonToClose !== inlineContainerDestroyed)
        void scope.service('TavrikUrlService').goToState({ name: 'debug' })
      if (isSubmit) resolve(null)
      else reject()
    })
    return () => (
      <DialogContent>
        <List>
          <ListSection>
            <SwitchRow title="Keep messages" value={debugLogsEnabled$.getValue()} onChange={toggleDebugLogsEnabled} />
          </ListSection>
          <Button icon="copy" onPress={copy}>
            Copy
          </Button>
          <ListSection>
            {debugLogs$.getValue().map(({ timestamp, text, type }, index) => (
              <ListRow key={index} title={text} subTitle={`${new Date(timestamp).toISOString()} ${type}`} />
            ))}
          </ListSection>
        </List>
      </DialogContent>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    DebugLogsDialog: typeof DebugLogsDialog
  }
}
