/** `showSpinnerForListImport`: a toast that counts the lists which the server is still building. Nobody waits for it. */
import { uniq } from 'es-toolkit'
import { type Needs, peek, text, writeWithName } from '#client/core'
import { describeError } from '#client/shell'
import type { List } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'

export type ShowSpinnerForListImport = (given: { title: string; uuidsToWaitFor: readonly string[] }) => void

declare module '#client/core' {
  interface Services {
    showSpinnerForListImport: ShowSpinnerForListImport
  }
}

type Dependencies = Needs<'HttpService' | 'ToastService' | 'ApplicationEventBus' | 'WorkspacesAndListsLiveCache'>

/** In milliseconds. */
const lookEvery = 5000

export const makeShowSpinnerForListImport =
  ({
    HttpService,
    ToastService,
    ApplicationEventBus,
    WorkspacesAndListsLiveCache,
  }: Dependencies): ShowSpinnerForListImport =>
  ({ title, uuidsToWaitFor }) => {
    const all = new Set(uuidsToWaitFor)
    const done = new Set<string>()
    /** With the reasons, as far as they are known by now. */
    const failed = new Map<string, string>()
    const describe = () => {
      const failures = failed.size ? ` (${failed.size} failed imports)` : ''
      const reasons = uniq([...failed.values()].filter(Boolean))
      return [writeWithName(text('IMPORTED'), `${done.size} / ${all.size}${failures}`), ...reasons].join('. ')
    }
    const note = ({ uuid, isBuilding }: Pick<List, 'uuid' | 'isBuilding'>) => {
      if (!isBuilding && all.has(uuid)) done.add(uuid)
    }
    const noteFailure = (uuid: string, reason = failed.get(uuid) ?? '') => {
      if (all.has(uuid)) failed.set(uuid, reason)
    }
    // A small one may be there before the toast is.
    for (const list of Object.values(peek(WorkspacesAndListsLiveCache.allListsById$))) if (list) note(list)
    const toast = ToastService.create({ title, message: describe(), showSpinner: true, onClick: false })

    const looking = setInterval(lookForFailures, lookEvery)
    const stops = [
      () => clearInterval(looking),
      ApplicationEventBus.on('tavrik-list-added', ({ list }) => follow(() => note(list))),
      ApplicationEventBus.on('tavrik-list-changed', ({ list }) => follow(() => note(list))),
      ApplicationEventBus.on('tavrik-list-removed', ({ list }) => follow(() => noteFailure(list.uuid))),
    ]
    let isOver = false
    function follow(change: () => void): void {
      change()
      toast.update({ message: describe() })
      // One that was done and then removed counts in both, but is one list.
      if (isOver || new Set([...done, ...failed.keys()]).size < all.size) return
      isOver = true
      for (const stop of stops) stop()
      toast.update({
        type: failed.size ? 'error' : 'success',
        showSpinner: false,
        showOkayButton: true,
        onClick: () => toast.dismiss(),
      })
      if (failed.size) lookForFailures()
    }
    /** The server knows the reasons, and also what has failed before this page heard of the list. */
    function lookForFailures(): void {
      HttpService.ask('GET imports/failures').then(
        failures =>
          follow(() => {
            for (const { uuid, error } of failures) noteFailure(uuid, describeError(TavrikError.from(error)))
          }),
        () => {},
      )
    }
    follow(() => {})
    if (!isOver) lookForFailures()
  }
