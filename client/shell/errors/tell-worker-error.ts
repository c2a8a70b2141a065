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
  const { movedTo } = (data ?? {}) as Partial<LostValue>
  // The lists may not be there yet, or this one was made meanwhile.
  const target = movedTo && (await places?.getList({ id: movedTo.listId }).catch(() => {}))
  const toast = wordWorkerError(workerErrorType, data, {
    isApp: globals.isMobileApp || tavrikIsInsideDesktopShell,
    isUsingSharedWorker: TavrikStore.isUsingSharedWorker(),
    findWorkspaceName: id => places && peek(places.allWorkspacesById$)[id ?? Number.NaN]?.name,
    findListName: () => target?.name,
    copy: copied => void copyToClipboardWithToast(copied, Injector.get('ToastService')),
  })
  if (!toast) return
  const shown = Injector.get('ToastService').create(toast)
  const scope = { service: <Name extends keyof Services>(name: Name) => Injector.get(name) }
  // Without this code the notice stays until somebody closes it.
  const { closeOnceFound } = await import('./close-once-solved')
  closeOnceFound(scope, shown, workerErrorType, (data ?? {}) as LostValue)
}
