import { ObservableValue, peek, text } from '#client/core'
import { DialogContent, defineDialog, Empty, ListRow, type ListRowProps, ListSection, List as Rows } from '#client/ui'
import type { SyncItem, SyncStatus } from '#contract/synchronization'

const sections = [
  { key: 'current', title: 'SYNCHRONIZATION.CURRENT', icon: 'refresh' },
  { key: 'failed', title: 'SYNCHRONIZATION.FAILED', icon: 'alert-circle', kind: 'error' },
  { key: 'todo', title: 'SYNCHRONIZATION.QUEUED', icon: 'clock' },
  { key: 'done', title: 'SYNCHRONIZATION.DONE', icon: 'check' },
] as const satisfies readonly ({ key: keyof SyncStatus; title: string } & Pick<ListRowProps, 'icon' | 'kind'>)[]

/** The store empties its lists at the end of a run: what was done or failed then stays for one more status. */
export function keepOutcome(next: SyncStatus | null, previous: SyncStatus | null): SyncStatus | null {
  if (!next || !previous) return next
  const { done, failed } = next
  return {
    ...next,
    done: done.length ? done : previous.done,
    failed: failed.length ? failed : previous.failed,
  }
}

/** Which lists and workspaces are being fetched for work without a connection. */
export const SynchronizationStatusDialog = defineDialog(
  'SynchronizationStatusDialog',
  { isForm: false, size: 'small', title: () => text('SYNCHRONIZATION.TITLE') },
  (_, scope) => {
    const { syncStatus$ } = scope.service('SynchronizationService')
    const { listsById$, workspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
    const { getWorkspaceName } = scope.service('SharedAppLogic')
    const shown$ = ObservableValue(peek(syncStatus$))
    scope.own(syncStatus$.onChange((next, previous) => shown$.setValue(keepOutcome(next, previous ?? null))))

    function nameItem({ listId, workspaceId }: SyncItem): { title: string; subTitle?: string } {
      const workspaces = workspacesById$.getValue()
      const list = listId === undefined ? undefined : listsById$.getValue()[listId]
      const around = list && workspaces[list.workspaceId]
      if (list) return { title: list.name, ...(around && { subTitle: getWorkspaceName(around) }) }
      // Without one it is "not found".
      return { title: getWorkspaceName(workspaceId === undefined ? undefined : workspaces[workspaceId]) }
    }
    return () => {
      const status = shown$.getValue()
      const isIdle = sections.every(({ key }) => !status?.[key].length)
      return (
        <DialogContent>
          {isIdle ? (
            <Empty icon="circle-check" title={text('SYNCHRONIZATION.IDLE')} />
          ) : (
            <Rows>
              {sections.map(
                ({ key, title, ...look }) =>
                  status &&
                  status[key].length > 0 && (
                    <ListSection key={key} header={text(title)}>
                      {status[key].map(item => (
                        <ListRow key={item.key} {...look} {...nameItem(item)} />
                      ))}
                    </ListSection>
                  ),
              )}
            </Rows>
          )}
        </DialogContent>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    SynchronizationStatusDialog: typeof SynchronizationStatusDialog
  }
}
