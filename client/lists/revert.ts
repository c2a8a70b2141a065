/**
 * The keys that take a change back and bring it again. What they change may be out of sight, so a toast says how it
 * went.
 */
import { type Needs, text } from '#client/core'
import { describeError, dismissUndoOffers, nameChange } from '#client/shell'
import { TavrikError } from '#shared/errors/errors'

/** In milliseconds. */
const [glance, reading, choosing] = [1500, 3000, 10_000]

/** A key that is held down must not go on taking back changes long after it was let go. */
const maxWaiting = 5
let waitingCount = 0
let last = Promise.resolve()

/** Pressed while one step is under way, the next one follows it: the store refuses two at once. */
export function revert(way: 'UNDO' | 'REDO', needed: Needs<'TavrikStore' | 'ToastService'>): Promise<void> {
  if (waitingCount >= maxWaiting) return last
  waitingCount++
  last = last.then(() => revertOne(way, needed)).finally(() => waitingCount--)
  return last
}

async function revertOne(
  way: 'UNDO' | 'REDO',
  { TavrikStore, ToastService }: Needs<'TavrikStore' | 'ToastService'>,
): Promise<void> {
  dismissUndoOffers({ ToastService })
  const toast = ToastService.create({ title: text(`RICH_TEXT_EDITOR.BUTTON_BAR.${way}`), showSpinner: true })
  const over = { showSpinner: false, showOkayButton: true }
  await TavrikStore.whenChangesAreNoted()
  const change = TavrikStore.getNextChange(way === 'UNDO' ? 'undo' : 'redo')
  try {
    await (way === 'UNDO' ? TavrikStore.undo() : TavrikStore.redo())
    toast.update({
      ...over,
      type: 'success',
      title: text(`REVERT.${way}`, { change: change ? nameChange(change) : '' }),
    })
    const archived = change?.action === 'UPDATE_LIST_ENTRY' && (await findArchived(TavrikStore, change.identifiers))
    if (archived) {
      toast.update({
        message: text('REVERT.IS_ARCHIVED'),
        showCustomButton: true,
        customButtonText: text('BUTTONS.RESTORE'),
        onCustomButtonClicked: () => void TavrikStore.dispatch(archived.restore()),
      })
      toast.setToastTimeout(choosing)
    } else toast.setToastTimeout(glance)
  } catch (error) {
    toast.update({ ...over, type: 'error', title: text(`${way}_FAILED`), message: sayWhy(error) })
    toast.setToastTimeout(reading)
  }
}

/**
 * An automation may have archived the entry because of what was taken back now: nobody would see that it has changed
 * again.
 */
async function findArchived({ entry }: Needs<'TavrikStore'>['TavrikStore'], identifiers: unknown) {
  const accessor = entry(identifiers as { listId: number; uuid: string })
  const found = await accessor.load().catch(() => undefined)
  return found?.deprecated_at ? accessor : undefined
}

function sayWhy(error: unknown): string {
  if (error instanceof TavrikError) {
    if (error.key === 'FORBIDDEN') return text('REVERT.IS_FORBIDDEN')
    return error.key === 'BAD_REQUEST' ? text('REVERT.IS_LASTING') : describeError(error)
  }
  return text(String(error).includes('in progress') ? 'REVERT.IS_BUSY' : 'REVERT.NOTHING_LEFT')
}
