import { isEqual, pickBy } from 'es-toolkit'
import { keepTrying, peek, type Scope } from '#client/core'
import type { Toast } from '#client/ui'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { LostValue, WorkerErrorType } from '#contract/store'

interface Concerned {
  listId: number
  uuids: readonly string[]
}
/** `now`: nothing once it is gone. `before`: as it was when the notice came. */
type IsSolved = (now: ListEntry | undefined, before: ListEntry) => boolean

/**
 * For a notice of what was not saved in these entries. Whoever puts that right, or takes all of it back, would take a
 * notice that stays for one more fault. `isSolved` is asked about each of them that changes.
 */
export async function closeOnceSolved(
  scope: Pick<Scope, 'service'>,
  toast: Toast,
  { listId, uuids }: Concerned,
  isSolved: IsSolved,
): Promise<void> {
  const { toasts$ } = scope.service('ToastService')
  const entries = scope.service('TavrikStore').entries({ listId })
  // The view that shows the entries may go before the notice.
  const life = scope.service('PageScope').child('notice of what was not saved')
  const endWithToast = () => peek(toasts$).some(({ id }) => id === toast.id) || life.end()
  life.own(toasts$.onChange(endWithToast))

  const load = () => entries.loadViaUUID({ uuids: [...uuids], allowDeprecated: true })
  const concerned = new Set(uuids)
  const before = new Map<string, ListEntry>()
  async function noteBefore(): Promise<void> {
    for (const entry of await load()) if (!before.has(entry.uuid)) before.set(entry.uuid, entry)
  }
  await noteBefore().catch(keepTrying(life, noteBefore))
  if (life.isEnded) return
  const look = (changed: readonly ListEntry[], areGone = false) => {
    const solved = changed.filter(entry => {
      if (!concerned.has(entry.uuid)) return false
      // New ones may not have reached the server when it was asked.
      const former = before.get(entry.uuid) ?? entry
      before.set(entry.uuid, former)
      return isSolved(areGone || entry.deprecated_at ? undefined : entry, former)
    })
    if (solved.length) toast.dismiss()
  }
  life.own(
    entries.subscribe(({ added = [], changed = [], removed = [] }) => {
      look([...added, ...changed])
      look(removed, true)
    }),
  )
  const lookAnew = keepTrying(life, () => load().then(found => look(found)))
  life.own(entries.onReloadNeeded(() => lookAnew()))
}

/** What a field holds, without what is empty. */
export const valuesOfField = (entry: object, fieldUuid: string): object =>
  pickBy(entry as EntryValues, (value, name) => value != null && String(name).startsWith(`${fieldUuid}_`))

/** Until the same person changes one of these fields: what somebody else writes there brings nothing back. */
export function closeOnceChanged(
  scope: Pick<Scope, 'service'>,
  toast: Toast,
  { listId, uuid }: Pick<ListEntry, 'listId' | 'uuid'>,
  fieldUuids: readonly string[],
): void {
  const own = scope.service('AuthenticationService').getCurrentUserId()
  void closeOnceSolved(
    scope,
    toast,
    { listId, uuids: [uuid] },
    (now, before) =>
      now !== undefined &&
      (now.updated_by ?? own) === own &&
      fieldUuids.some(field => !isEqual(valuesOfField(now, field), valuesOfField(before, field))),
  )
}

/** Until the entry is back, the colleague's text stands there again, or the field that was missing has a value. */
export function closeOnceFound(
  scope: Pick<Scope, 'service'>,
  toast: Toast,
  type: WorkerErrorType,
  { place, value }: Partial<LostValue>,
): void {
  if (!place) return
  const { listId, uuid, fieldUuid } = place
  if (fieldUuid) closeOnceChanged(scope, toast, place, [fieldUuid])
  else
    void closeOnceSolved(
      scope,
      toast,
      { listId, uuids: [uuid] },
      now => now !== undefined && (type === 'ENTRY_ARCHIVED' || Object.values(now).includes(value)),
    )
}
