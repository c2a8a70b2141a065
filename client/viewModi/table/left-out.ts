/** What of a paste finds no place in the table: its user is told, until they put that right or take the paste back. */
import { isEqual, uniq } from 'es-toolkit'
import { carryOut, ignoreCancel, type Observable, peek, type Scope, text } from '#client/core'
import { closeOnceSolved, valuesOfField } from '#client/shell'
import { findDialog, type Toast, type ToastAction } from '#client/ui'
import type { EntryValues, ListEntry, NewEntry } from '#contract/entries'
import type { List } from '#contract/lists'

const maxNamed = 5

export interface LeftText {
  text: string
  /** The cell that can't hold it, if it met one. */
  cell?: { entryUuid: string; elementUuid: string } | undefined
  /** Its cell holds only a part of it: why. */
  loss?: string
  /** It stands to the right of the last column. */
  isBeside?: boolean
  /** Its cell takes members of the list, and it names nobody of them. */
  isPerson?: boolean
}
interface Paste {
  texts: readonly string[]
  left: readonly LeftText[]
  /** One that the paste has made, or changed: then with the values that it had before. */
  entry?: { uuid: string; before?: NewEntry } | undefined
}

export function makeLeftOutNotice(scope: Scope, list$: Observable<List>): (paste: Paste) => void {
  const toasts = scope.service('ToastService')
  let last: { toast: Toast; left: readonly LeftText[] } | undefined

  function offerImport(): ToastAction | undefined {
    const importDialog = findDialog(scope, 'CreateListFromCsvDialog')
    const folders = scope.service('WorkspacesAndListsLiveCache').getWorkspacesInWhichWeCanCreateLists()
    const workspace = folders.find(({ id }) => id === peek(list$).workspaceId)
    if (!importDialog || !workspace) return undefined
    const open = () => importDialog({ workspace }).open().catch(ignoreCancel)
    return { title: text('CREATE_LIST_DIALOG.IMPORT'), onPress: () => carryOut(open()) }
  }

  return ({ texts: all, left, entry }) => {
    const pasted = new Set(all)
    // The same once more, such as after a column was added for it.
    if (last?.left.every(each => pasted.has(each.text))) last.toast.dismiss()
    if (!left.length) return
    const action = left.some(({ isBeside }) => isBeside) ? offerImport() : undefined
    const texts = uniq(left.map(each => each.text))
    const named = texts.slice(0, maxNamed)
    const more = texts.length - named.length
    const some = [...named, ...(more > 0 ? [`+${more}`] : [])].join(' · ')
    // Others were left out for another reason, such as those below the last row.
    const why = () =>
      left.every(({ isPerson }) => isPerson) ? text('TABLE_VIEW.TAKES_MEMBERS_ONLY', { texts: some }) : some
    const [loss] = left.every(each => each.loss) ? left.flatMap(each => each.loss ?? []) : []
    const toast = toasts.error(loss ?? text('CONTROLS.NOT_SAVED'), {
      message: action ? text('TABLE_VIEW.IMPORT_TAKES_ALL', { texts: some }) : why(),
      ...(action && { action }),
    })
    last = { toast, left }

    const open = new Set(left.map(({ cell }) => cell))
    const uuids = [...open].flatMap(cell => cell?.entryUuid ?? [])
    const { id: listId } = peek(list$)
    void closeOnceSolved(scope, toast, { listId, uuids: [...uuids, ...(entry ? [entry.uuid] : [])] }, (now, former) => {
      if (former.uuid === entry?.uuid && isTakenBack(now, entry.before)) return true
      for (const cell of open)
        if (cell?.entryUuid === former.uuid && now && !isSameField(now, former, cell.elementUuid)) open.delete(cell)
      return open.size === 0
    })
  }
}

const isSameField = (one: ListEntry, other: ListEntry, uuid: string) =>
  isEqual(valuesOfField(one, uuid), valuesOfField(other, uuid))

function isTakenBack(now: ListEntry | undefined, before: NewEntry | undefined): boolean {
  if (!now) return true
  const names = Object.keys(before ?? {}) as (keyof EntryValues)[]
  return names.length > 0 && names.every(name => isEqual(now[name] ?? null, before?.[name as keyof NewEntry] ?? null))
}
