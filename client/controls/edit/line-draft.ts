/**
 * One line of text that the user is changing, and what becomes of it. Knows no page elements: every editor of a line,
 * in a cell or in the details, keeps to these rules by using it.
 *
 * Always true: a change from outside replaces the text only until the user has typed; nothing is saved that says what
 * was there before; what can't be read stays, with a sentence; what somebody else has written meanwhile is replaced, but
 * can be copied; and before a page goes that holds unsaved text, the browser asks.
 */
import { isEqual } from 'es-toolkit'
import {
  copyToClipboardWithToast,
  type Observable,
  ObservableValue,
  peek,
  type Scope,
  text,
  writeWithName,
} from '#client/core'
import { closeOnceChanged, closeOnceSolved, valuesOfField } from '#client/shell'
import type { Toast } from '#client/ui'
import type { ListEntry, UpdatedEntry } from '#contract/entries'
import { textEllipsis } from '#shared/formats/entries'
import type { CellProps, LineEditor } from '../field-view'

export interface LineDraft {
  readonly typed$: Observable<string>
  /** What is wrong with the text, once the user wanted to save it. */
  readonly problem$: Observable<string | undefined>
  type(typed: string): void
  /** Whether there is anything of this person's own in it. */
  isTouched(): boolean
  /** False while the text can't be read. */
  commit(): boolean
  takeBack(): void
}

/** `scope` ends with the editor: what was typed is saved then. */
export function makeLineDraft(
  scope: Scope,
  cell$: Observable<CellProps>,
  line: LineEditor,
  initialInput?: string,
): LineDraft {
  const typed$ = ObservableValue(line.write(peek(cell$), initialInput))
  const problem$ = ObservableValue<string | undefined>(undefined)
  let isTouched = initialInput !== undefined
  let isOver = false
  /** What stood there when the typing began. Unknown from a save until that shows. */
  let before: string | undefined = line.write(peek(cell$))
  const wasArchived = Boolean(peek(cell$).entry.deprecated_at)

  scope.own(
    cell$.onChange(cell => {
      if (isTouched && before !== undefined) return
      before = line.write(cell)
      if (!isTouched) typed$.setValue(before)
    }),
  )
  const events = scope.service('TavrikGlobalEventService')
  scope.own(events.confirmUnsavedChangesBeforeUnload(() => isTouched && !isOver))

  function commit(): boolean {
    if (isOver || !isTouched) return true
    const cell = peek(cell$)
    const typed = peek(typed$)
    const read = line.read(typed, cell)
    if (read && 'error' in read) {
      problem$.setValue(String(read.error))
      return false
    }
    isTouched = false
    const loss = line.explainLoss?.(typed, cell)
    if (loss) offerText(scope, typed, loss)
    if (!read) return true
    if (cell.entry.deprecated_at && !wasArchived) void offerArchivedText(scope, cell.entry, typed)
    // What was typed for a field that is gone by now comes back from the store, with the field's name.
    else if (!scope.isEnded && before !== undefined)
      offerReplacedText(scope, cell, { before, present: line.write(cell), typed })
    before = undefined
    const saving = cell.context.save(cell.entry, read)
    // Some views go on showing an entry as it was while somebody types in it.
    if (!cell.entry.deprecated_at)
      void saving.then(saved => {
        const entry = (saved as Partial<UpdatedEntry> | null)?.entry
        if (entry?.deprecated_at) void offerArchivedText(scope, { ...cell.entry, movedTo: entry.movedTo }, typed)
      })
    return true
  }
  scope.own(() => {
    // Nobody sees the sentence any more.
    if (!commit()) {
      const { entry, element } = peek(cell$)
      const toast = offerText(scope, peek(typed$), writeWithName(text('CONTROLS.NOT_SAVED'), peek(problem$)))
      closeOnceChanged(scope, toast, entry, [element.uuid])
    }
    isOver = true
  })

  return {
    typed$: typed$.readOnly(),
    problem$: problem$.readOnly(),
    type(typed) {
      isTouched = true
      problem$.setValue(undefined)
      typed$.setValue(typed)
    },
    isTouched: () => isTouched && peek(typed$) !== before,
    commit,
    takeBack() {
      isTouched = false
      problem$.setValue(undefined)
      typed$.setValue(line.write(peek(cell$)))
    },
  }
}

export function offerText(scope: Scope, typed: string, title: string): Toast {
  const toasts = scope.service('ToastService')
  return toasts.error(title, {
    message: typed,
    action: { title: text('CONTROLS.COPY_TEXT'), onPress: () => void copyToClipboardWithToast(typed, toasts) },
  })
}

/**
 * Somebody archived the entry while this was typed, or moved it: it is saved there, where its writer may not look for it.
 * Once the entry is back, so is the text.
 */
export async function offerArchivedText(scope: Scope, entry: ListEntry, typed: string): Promise<void> {
  const { listId, uuid, movedTo, displayString } = entry
  const places = scope.service('WorkspacesAndListsLiveCache')
  // One that was made meanwhile may be on its way here.
  const findNew = () => places.getList({ id: movedTo?.listId as number }).catch(() => undefined)
  const list = movedTo && (peek(places.allListsById$)[movedTo.listId] ?? (await findNew()))?.name
  // The text itself stands below.
  const moved = { name: displayString || textEllipsis, value: '' }
  const title = list
    ? text('ACTION_FAILED.ENTRY_MOVED', { ...moved, list })
    : text(movedTo ? 'ACTION_FAILED.ENTRY_MOVED_AWAY' : 'CONTROLS.ARCHIVED_MEANWHILE', moved)
  const toast = offerText(scope, typed, title.trimEnd())
  void closeOnceSolved(scope, toast, { listId, uuids: [uuid] }, now => now !== undefined)
}

/** Somebody else has changed the value while this was typed: the later text stands, and theirs is not lost. */
export function offerReplacedText(
  scope: Scope,
  { entry, element: { uuid: field } }: Pick<CellProps, 'entry' | 'element'>,
  { before, present, typed }: { before: string; present: string; typed: string },
): void {
  const { listId, uuid, updated_by } = entry
  const isReplaced = present.trim() && ![before.trim(), typed.trim()].includes(present.trim())
  if (!isReplaced || !updated_by || updated_by === scope.service('AuthenticationService').getCurrentUserId()) return
  const toast = offerText(scope, present, text('CONTROLS.REPLACED'))
  const theirs = valuesOfField(entry, field)
  void closeOnceSolved(
    scope,
    toast,
    { listId, uuids: [uuid] },
    now => now !== undefined && isEqual(valuesOfField(now, field), theirs),
  )
}
