import { ObservableValue, peek, text } from '#client/core'
import {
  Button,
  DialogContent,
  DialogHeader,
  DialogToggle,
  defineDialog,
  FileInput,
  ListRow,
  ListSection,
  Notice,
  ResourceIcon,
  selectDialog,
} from '#client/ui'
import type { Workspace } from '#contract/lists'
import { belowItsRow, PlaceRow } from '../place-row'

/** Stores files in a folder, and shows it then. */
export const TavrikFolderFileUploadDialog = defineDialog<{ workspace?: Workspace | null }, null>(
  'TavrikFolderFileUploadDialog',
  { size: 'small', isWizard: true },
  ({ workspace$ }, scope, $dialog) => {
    const files$ = ObservableValue<readonly File[]>([])
    const selectedWorkspace$ = ObservableValue(peek(workspace$) ?? undefined)
    const problem$ = ObservableValue<string | undefined>(undefined)
    const { getFolders, chooseOrganizationId } = scope.service('CreationPlacesService')

    $dialog.onConfirm(async resolve => {
      const files = peek(files$)
      const workspace = peek(selectedWorkspace$)
      if (!workspace) return problem$.setValue(text('CREATE.FOLDER_MISSING'))
      if (!files.length) return problem$.setValue(text('UPLOAD_FILE.NOTHING_CHOSEN'))
      try {
        await scope
          .service('TavrikFileUploadService')
          .uploadFilesForWorkspace({ workspaceId: workspace.id, files, showToast: false })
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
    const createFolder = () =>
      scope.service('TavrikUiDialogService').createDialog('CreateWorkspaceDialog', {
        workspacePrototype: { resourceType: 'folder', organizationId: chooseOrganizationId() },
      })
    const makePicker = () =>
      selectDialog(
        scope.service('TavrikUiDialogService'),
        {
          title: text('CREATE.FOLDER'),
          options: getFolders(),
          initialOption: peek(selectedWorkspace$),
          key: 'uuid',
          displayKey: 'name',
          createButtonText: text('CREATE.NEW_FOLDER'),
          createOption: () => createFolder().open(),
          drawIconForOption: folder => <ResourceIcon resource={folder} resourceType="workspace" size="bare" />,
        },
        belowItsRow,
      )

    return () => (
      <>
        <DialogHeader title={text('UPLOAD_FILE')} submit={text('UPLOAD_FILE.UPLOAD')} />
        <DialogContent>
          <ListSection>
            <DialogToggle opens={makePicker} onResult={picked => selectedWorkspace$.setValue(picked)}>
              <PlaceRow
                tag="button"
                title={text('CREATE.FOLDER')}
                place={selectedWorkspace$.getValue()?.name ?? text('NO_SELECTION')}
                opens="dropdown"
              />
            </DialogToggle>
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
