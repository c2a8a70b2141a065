import { copyToClipboardWithToast, ObservableValue } from '#client/core'
import { Button, DialogContent, defineDialog, List, ListRow, ListSection } from '#client/ui'
import { firstSegmentsOf } from './first-segments'

export const DebugRoutesDialog = defineDialog(
  'DebugRoutesDialog',
  { title: 'Tavrik Routes', isForm: false },
  (_, scope) => {
    const isOpen$ = ObservableValue(false)
    const { appType } = scope.service('globals')
    const { stateRegistry } = scope.service('TavrikRouter')
    const urlOf = (name: string) => String(stateRegistry.get(name)?.url ?? '')
    /** With the addresses of the states around it. */
    const pathOf = (name: string) =>
      name
        .split('.')
        .map((_, index, names) => urlOf(names.slice(0, index + 1).join('.')))
        .join('')
    const paths = firstSegmentsOf(stateRegistry.get().map(({ name = '' }) => ({ name, path: pathOf(name) })))
    const copy = () =>
      void copyToClipboardWithToast(JSON.stringify({ [appType]: paths }), scope.service('ToastService'))
    return () => (
      <DialogContent>
        <Button icon="copy" onPress={copy}>
          Copy
        </Button>
        <List>
          <ListSection header={`Paths ${paths.length}`} isOpen$={isOpen$}>
            {paths.map(path => (
              <ListRow key={path} title={path} />
            ))}
          </ListSection>
        </List>
      </DialogContent>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    DebugRoutesDialog: typeof DebugRoutesDialog
  }
}
