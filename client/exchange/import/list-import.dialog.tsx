import { peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, iconOf, ListRow, ListSection } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { isAppServed } from '#shared/apps/served-apps'
import type { ListImporter } from './define-importer'

/** From where lists come, and into which folder. The importer's own pages follow, and end this one. */
export const ListImportDialog = defineDialog<{ workspace?: Workspace | null }, unknown>(
  'ListImportDialog',
  { size: 'small', isForm: false },
  ({ workspace$ }, scope, $dialog) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const importers = Object.values(scope.service('TavrikListImporters'))
    const asPage = { containerKey: $dialog.containerKey }

    async function choose({ dialog, dialogBefore, skipWorkspaceSelection }: ListImporter): Promise<void> {
      const workspaces = scope.service('WorkspacesAndListsLiveCache').getWorkspacesInWhichWeCanCreateLists()
      const given = workspaces.find(({ id }) => id === peek(workspace$)?.id)
      const workspace =
        given || skipWorkspaceSelection
          ? given
          : await dialogs.show(
              'SelectWorkspaceDialog',
              { workspaces, workspaceType: 'folder', offerCreation: true },
              asPage,
            )
      if (!workspace && !skipWorkspaceSelection) return
      const { appType, appHosts } = scope.service('globals')
      const isPitched = dialogBefore && appType === 'base' && isAppServed(appHosts, 'todos')
      if (isPitched && !(await dialogs.show(dialogBefore as 'PitchTodoAppDialog', {}, asPage))) return
      void dialogs.show(dialog as 'CreateListFromCsvDialog', { workspace: workspace as Workspace }, asPage)
    }

    return () => (
      <>
        <DialogHeader title={text('CREATE_LIST_DIALOG.IMPORT')} />
        <DialogContent>
          <ListSection>
            {importers.map(importer => (
              <ListRow
                key={importer.id}
                icon={iconOf(importer.iconClassNames)}
                title={importer.name}
                opens="page"
                onPress={() => void choose(importer)}
              />
            ))}
          </ListSection>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ListImportDialog: typeof ListImportDialog
  }
}
