import './privacy.css'
import { copyToClipboardWithToast, ObservableValue, text } from '#client/core'
import { DialogContent, defineDialog, ListRow, ListSection, List as Rows } from '#client/ui'
import { makeFailureToast } from '../failure-toast'
import { deleteAccount } from './delete-account'

/** Of a long account the page would show so much that it stands still. The file holds all. */
const maxShownCharacters = 50_000

/** What the server keeps of this person: to see, to take along, and to have deleted. */
export const UserPrivacyDialog = defineDialog(
  'UserPrivacyDialog',
  { isForm: false, title: () => text('PROFILE.SETTINGS.PRIVACY.PRIVACY_DIALOG_TITLE') },
  (_, scope) => {
    const toasts = scope.service('ToastService')
    const data$ = ObservableValue<object | null>(null)
    const tell = makeFailureToast(scope)

    async function load(): Promise<void> {
      await scope
        .service('HttpService')
        .ask('GET users/me/personal-data')
        .then(data => data$.setValue(data), tell)
    }
    function download(data: object): Promise<void> {
      const blob = new Blob([JSON.stringify(data, null, 2)], { type: 'application/json;charset=utf-8' })
      return scope.service('TavrikFileService').downloadBlob({ blob, filename: 'personal-data.json' })
    }
    const drawData = (data: object) => {
      const written = JSON.stringify(data, null, 2)
      return (
        <>
          <ListRow kind="action" icon="download" title={text('PRIVACY.DOWNLOAD')} onPress={() => void download(data)} />
          <ListRow
            kind="action"
            icon="copy"
            title={text('PRIVACY.COPY')}
            onPress={() => void copyToClipboardWithToast(JSON.stringify(data), toasts)}
          />
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: else it can't be scrolled by keys */}
          <pre class="tavrik-privacy__data ui-scroll" tabIndex={0} dir="ltr">
            {written.slice(0, maxShownCharacters)}
            {written.length > maxShownCharacters && `\n… ${text('PRIVACY.MORE_IN_FILE')}`}
          </pre>
        </>
      )
    }
    return () => {
      const data = data$.getValue()
      return (
        <DialogContent>
          <Rows>
            <ListSection header={text('PROFILE.SETTINGS.PRIVACY.RIGHT_OF_ACCESS')} footer={text('PRIVACY.ACCESS_HINT')}>
              {data ? (
                drawData(data)
              ) : (
                <ListRow kind="action" icon="file-search" title={text('PRIVACY.REQUEST')} onPress={load} />
              )}
            </ListSection>
            <ListSection
              header={text('PROFILE.SETTINGS.PRIVACY.RIGHT_TO_BE_FORGOTTEN')}
              footer={text('PRIVACY.DELETION_HINT')}
            >
              <ListRow
                kind="destructive"
                icon="user-x"
                title={text('DELETE_ACCOUNT_CONFIRMATION.HEADING')}
                onPress={() => deleteAccount(scope).catch(tell)}
              />
            </ListSection>
          </Rows>
        </DialogContent>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    UserPrivacyDialog: typeof UserPrivacyDialog
  }
}
