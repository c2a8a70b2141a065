import { pick } from 'es-toolkit'
import { carryOut, copyToClipboardWithToast, findService, type Needs, peek, type Services } from '#client/core'
import type { LostValue } from '#contract/store'
import { tavrikIsInsideDesktopShell } from '../platform/constants'
import { wordWorkerError } from './worker-errors'

type WorkerError = Parameters<Parameters<Services['TavrikStore']['onWorkerError']>[0]>[0]

/**
 * What was written in one entry before it was known to be archived stands in one notice: on a phone four would hide the
 * page.
 */
const ofArchived = new WeakMap<Services['ToastService'], Map<string, { id: string; value: string }>>()

export async function showWorkerError(
  { TavrikStore, globals, Injector }: Needs<'TavrikStore' | 'globals' | 'Injector'>,
  { workerErrorType, data }: WorkerError,
): Promise<void> {
  // What waited for a connection is sent, and refused, before the page knows its lists. Nobody hears of it a second time.
  if (TavrikStore.accessToken().get()) await findService(Injector, 'Areas')?.addHome()?.catch(console.error)
  const places = findService(Injector, 'WorkspacesAndListsLiveCache')
  const { movedTo, place, value = '' } = (data ?? {}) as Partial<LostValue>
  // The lists may not be there yet, or this one was made meanwhile.
  const target = movedTo && (await places?.getList({ id: movedTo.listId }).catch(() => {}))
  async function openArchive(id: number): Promise<void> {
    const list = await places?.getList({ id })
    if (list) await Injector.get('TavrikUiDialogService').show('ListArchiveDialog', { list })
  }
  const toasts = Injector.get('ToastService')
  const told = ofArchived.get(toasts) ?? new Map<string, { id: string; value: string }>()
  ofArchived.set(toasts, told)
  const key = (workerErrorType === 'ENTRY_ARCHIVED' && place?.uuid) || ''
  const before = told.get(key)
  const present = before && peek(toasts.toasts$).find(({ id }) => id === before.id)
  const all = present ? `${before.value}\n${value}` : value
  const toast = wordWorkerError(workerErrorType, present ? { ...(data as object), value: all } : data, {
    isApp: globals.isMobileApp || tavrikIsInsideDesktopShell,
    isUsingSharedWorker: TavrikStore.isUsingSharedWorker(),
    findWorkspaceName: id => places && peek(places.allWorkspacesById$)[id ?? Number.NaN]?.name,
    findListName: () => target?.name,
    copy: copied => void copyToClipboardWithToast(copied, toasts),
    openArchive: listId => carryOut(openArchive(listId)),
  })
  if (!toast) return
  if (present) {
    present.update(pick(toast, ['message', 'onCustomButtonClicked', 'uniqueKey']))
    told.set(key, { id: present.id, value: all })
    return
  }
  const shown = toasts.create(toast)
  if (key) told.set(key, { id: shown.id, value: all })
  const scope = { service: <Name extends keyof Services>(name: Name) => Injector.get(name) }
  // Without this code the notice stays until somebody closes it.
  const { closeOnceFound } = await import('./close-once-solved')
  closeOnceFound(scope, shown, workerErrorType, (data ?? {}) as LostValue)
}
