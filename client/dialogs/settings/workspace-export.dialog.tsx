import { copyToClipboardWithToast, ObservableValue, peek, text } from '#client/core'
import { describeError } from '#client/shell'
import { Button, DialogContent, DialogFooter, DialogHeader, defineDialog, ListSection, SwitchRow } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'

/** A whole workspace as JSON, with all lists that the person sees: to keep as a file, or to copy. */
export const WorkspaceExportDialog = defineDialog<{ workspace: Workspace }>(
  'WorkspaceExportDialog',
  { isForm: false, size: 'small' },
  ({ workspace$ }, scope) => {
    const toasts = scope.service('ToastService')
    const workspace = peek(workspace$)
    const includeComments$ = ObservableValue(true)
    const includeDeprecatedEntries$ = ObservableValue(false)
    const generated$ = ObservableValue('')
    // What was generated with other choices is not what is chosen now.
    for (const choice$ of [includeComments$, includeDeprecatedEntries$])
      scope.own(choice$.onChange(() => generated$.setValue('')))

    async function generate(): Promise<void> {
      generated$.setValue('')
      const choices = [peek(includeComments$), peek(includeDeprecatedEntries$)] as const
      const [includeComments, includeDeprecatedEntries] = choices
      try {
        const exported = await scope.service('WorkspaceModelService').exportWorkspace({
          workspaceId: workspace.id,
          exportFormat: 'json',
          includeComments,
          includeDeprecatedEntries,
        })
        const isWanted = choices[0] === peek(includeComments$) && choices[1] === peek(includeDeprecatedEntries$)
        if (isWanted) generated$.setValue(JSON.stringify(exported))
      } catch (error) {
        toasts.create({ type: 'error', message: describeError(TavrikError.from(error)), showOkayButton: true })
      }
    }
    function download(): void {
      const blob = new Blob([peek(generated$)], { type: 'application/json;charset=utf-8' })
      void scope.service('TavrikFileService').downloadBlob({ blob, filename: `${workspace.name}.json` })
    }
    return () => (
      <>
        <DialogHeader title={text('WORKSPACE_EXPORT.TITLE', { name: workspace.name })} />
        <DialogContent>
          <ListSection footer={text('WORKSPACE_EXPORT.HINT')}>
            <SwitchRow title={text('EXPORT_LIST_DIALOG.INCLUDE_COMMENTS')} value$={includeComments$} />
            <SwitchRow
              title={text('EXPORT_LIST_DIALOG.INCLUDE_DEPRECATED_ENTRIES')}
              value$={includeDeprecatedEntries$}
            />
          </ListSection>
        </DialogContent>
        <DialogFooter>
          {generated$.getValue() ? (
            <>
              <Button icon="copy" onPress={() => void copyToClipboardWithToast(peek(generated$), toasts)}>
                {text('WORKSPACE_EXPORT.COPY')}
              </Button>
              <Button kind="primary" icon="download" onPress={download}>
                {text('WORKSPACE_EXPORT.DOWNLOAD')}
              </Button>
            </>
          ) : (
            <Button kind="primary" onPress={generate}>
              {text('WORKSPACE_EXPORT.GENERATE')}
            </Button>
          )}
        </DialogFooter>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    WorkspaceExportDialog: typeof WorkspaceExportDialog
  }
}
