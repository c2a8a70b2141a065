import { copyToClipboardWithToast, findService, type Needs, peek, type Services } from '#client/core'
import type { LostValue } from '#contract/store'
import { tavrikIsInsideDesktopShell } from '../platform/constants'
import { wordWorkerError } from './worker-errors'

type WorkerError = Parameters<Parameters<Services['TavrikStore']['onWorkerError']>[0]>[0]

export async function tellWorkerError(
  { TavrikStore, globals, Injector }: Needs<'TavrikStore' | 'globals' | 'Injector'>,
  { workerErrorType, data }: WorkerError,
): Promise<void> {
  // What waited for a connection is sent, and refused, before the page knows its lists. Nobody hears of it a second time.
  if (TavrikStore.accessToken().get()) await findService(Injector, 'Areas')?.addHome()?.catch(console.error)
  const places = findService(Injector, 'WorkspacesAndListsLiveCache')
  // Where the store itself is broken, they would never come.
  const { movedTo, incomingMessage } = (data ?? {}) as { movedTo?: { listId: number }; incomingMessage?: object }
  if (movedTo ?? incomingMessage) await places?.getWorkspacesWithLists().catch(console.error)
  const findKnown = (id: number | undefined) => places && peek(places.allListsById$)[id ?? Number.NaN]
  // A list that was made meanwhile may be on its way here.
  const target =
    movedTo && (findKnown(movedTo.listId) ?? (await places?.getList({ id: movedTo.listId }).catch(() => undefined)))
  const toast = wordWorkerError(workerErrorType, data, {
    isApp: globals.isMobileApp || tavrikIsInsideDesktopShell,
    isUsingSharedWorker: TavrikStore.isUsingSharedWorker(),
    findWorkspaceName: id => places && peek(places.allWorkspacesById$)[id ?? Number.NaN]?.name,
    findListName: id => (id === movedTo?.listId ? target : findKnown(id))?.name,
    copy: copied => void copyToClipboardWithToast(copied, Injector.get('ToastService')),
  })
  if (!toast) return
  const shown = Injector.get('ToastService').create(toast)
  const scope = { service: <Name extends keyof Services>(name: Name) => Injector.get(name) }
  // Without this code the notice stays until somebody closes it.
  const { closeOnceFound } = await import('./close-once-solved')
  closeOnceFound(scope, shown, workerErrorType, (data ?? {}) as LostValue)
}
