/** `showSpinnerForListImport`: a toast that counts the lists which the server is still building. Nobody waits for it. */
import { uniq } from 'es-toolkit'
import { type Needs, peek, text } from '#client/core'
import { describeError } from '#client/shell'
import type { List } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'

export type ShowSpinnerForListImport = (given: { title: string; uuidsToWaitFor: readonly string[] }) => void

declare module '#client/core' {
  interface Services {
    showSpinnerForListImport: ShowSpinnerForListImport
  }
}

type Needed = Needs<'HttpService' | 'ToastService' | 'ApplicationEventBus' | 'WorkspacesAndListsLiveCache'>

export const makeShowSpinnerForListImport =
  ({ HttpService, ToastService, ApplicationEventBus, WorkspacesAndListsLiveCache }: Needed): ShowSpinnerForListImport =>
  ({ title, uuidsToWaitFor }) => {
    const all = new Set(uuidsToWaitFor)
    const done = new Set<string>()
    const failed = new Set<string>()
    const describe = () => {
      const failures = failed.size ? ` (${failed.size} failed imports)` : ''
      return `${text('IMPORTED')}: ${done.size} / ${all.size}${failures}`
    }
    const note = ({ uuid, isBuilding }: Pick<List, 'uuid' | 'isBuilding'>) => {
      if (!isBuilding && all.has(uuid)) done.add(uuid)
    }
    // A small one may be there before the toast is.
    for (const list of Object.values(peek(WorkspacesAndListsLiveCache.allListsById$))) if (list) note(list)
    const toast = ToastService.create({ title, message: describe(), showSpinner: true, onClick: false })

    const stops = [
      ApplicationEventBus.on('tavrik-list-added', ({ list }) => follow(() => note(list))),
      ApplicationEventBus.on('tavrik-list-changed', ({ list }) => follow(() => note(list))),
      ApplicationEventBus.on('tavrik-list-removed', ({ list }) =>
        follow(() => {
          if (all.has(list.uuid)) failed.add(list.uuid)
        }),
      ),
    ]
    function follow(change: () => void): void {
      change()
      toast.update({ message: describe() })
      // One that was done and then removed counts in both, but is one list.
      if (new Set([...done, ...failed]).size < all.size) return
      for (const stop of stops) stop()
      toast.update({
        ...{ type: failed.size ? 'error' : 'success', showSpinner: false, showOkayButton: true },
        onClick: () => toast.dismiss(),
      })
      if (failed.size) explain().catch(() => {})
    }
    /** Lists can go for other reasons, and then there is nothing to tell. */
    async function explain(): Promise<void> {
      const failures = await HttpService.ask('GET imports/failures')
      const reasons = failures.flatMap(({ uuid, error }) =>
        all.has(uuid) ? describeError(TavrikError.from(error)) : [],
      )
      if (reasons.length) toast.update({ message: [`${describe()}.`, ...uniq(reasons)].join(' ') })
    }
    follow(() => {})
  }
