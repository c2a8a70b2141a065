import { ObservableValue, peek, text } from '#client/core'
import { makeSending } from '#client/shell'
import { Button, DialogContent, DialogHeader, defineDialog, FileInput, ListRow, ListSection, Notice } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { makeFolderChoice } from '../create/choose-folder'

/** Stores files in a folder, and shows it then. */
export const TavrikFolderFileUploadDialog = defineDialog<{ workspace?: Workspace | null }, null>(
  'TavrikFolderFileUploadDialog',
  { size: 'small', isWizard: true },
  ({ workspace$ }, scope, $dialog) => {
    const files$ = ObservableValue<readonly File[]>([])
    const folders = makeFolderChoice(scope, () => undefined, peek(workspace$))
    const problem$ = ObservableValue<string | undefined>(undefined)
    const { send, renderFailure } = makeSending(scope)

    $dialog.onConfirm(async resolve => {
      const files = peek(files$)
      if (!files.length) return problem$.setValue(text('UPLOAD_FILE.NOTHING_CHOSEN'))
      const workspace = await folders.findFolder(async creation => (await send(creation))?.result)
      if (!workspace) return problem$.setValue(peek(folders.missing$))
      try {
        await scope
          .service('TavrikFileUploadService')
          .uploadFilesForWorkspace({ workspaceId: workspace.id, files, purpose: 'place', showToast: false })
      } catch (error) {
        console.error('Files were not stored in a folder', error)
        scope.service('ToastService').create({
          type: 'error',
          title: text('FILES.UPLOAD.SOME_FILES_COULD_NOT_BE_UPLOADED'),
          showOkayButton: true,
          timeout: 3000,
        })
        return
      }
      void scope
        .service('TavrikUrlService')
        .goToWorkspaceState({ workspaceShortId: workspace.shortId, options: { reload: true } })
      resolve(null)
    })
    const add = (chosen: readonly File[]) => {
      problem$.setValue(undefined)
      files$.setValue([...peek(files$), ...chosen])
    }

    return () => (
      <>
        <DialogHeader title={text('UPLOAD_FILE')} submit={text('UPLOAD_FILE.UPLOAD')} />
        <DialogContent>
          <ListSection>
            {folders.renderFolderRow(true)}
            {files$.getValue().map((file, index) => (
              <ListRow
                key={index}
                icon="file"
                title={file.name}
                right={
                  <Button
                    kind="quiet"
                    size="s"
                    icon="x"
                    label={text('UI.PICKED.REMOVE', { name: file.name })}
                    onPress={() => files$.setValue(peek(files$).filter(other => other !== file))}
                  />
                }
              />
            ))}
          </ListSection>
          <FileInput icon="plus" allowMultiple onChange={add}>
            {text('UPLOAD_FILE.CHOOSE')}
          </FileInput>
          {renderFailure()}
          {problem$.getValue() && <Notice kind="error">{problem$.getValue()}</Notice>}
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    TavrikFolderFileUploadDialog: typeof TavrikFolderFileUploadDialog
  }
}
