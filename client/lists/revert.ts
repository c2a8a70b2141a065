/**
 * The keys that take a change back and bring it again. What they change may be out of sight, so a toast says how it
 * went.
 */
import { delay } from 'es-toolkit'
import { type Needs, peek, text } from '#client/core'
import { describeError, dismissUndoOffers, nameChange, offerUndo } from '#client/shell'
import type { Toast } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import { TavrikError } from '#shared/errors/errors'
import { textEllipsis } from '#shared/formats/entries'

/** In milliseconds. */
const [glance, reading, choosing] = [1500, 3000, 10_000]

const maxWaitMs = 5000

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
    const gone = change && (await findGone(TavrikStore, change))
    if (gone) toast.update(gone)
    toast.setToastTimeout(gone ? choosing : glance)
  } catch (error) {
    toast.update({ ...over, type: 'error', title: text(`${way}_FAILED`), message: sayWhy(error) })
    toast.setToastTimeout(reading)
  }
}

/** On the phone, where no keys take a slip of the thumb back. Whatever has a notice of its own keeps that. */
export function offerAfterTouches({
  ApplicationEventBus,
  TavrikStore,
  ToastService,
}: Needs<'ApplicationEventBus' | 'TavrikStore' | 'ToastService'>): void {
  let offer: Toast | undefined
  ApplicationEventBus.on('tavrik-changed-by-touch', async (isOver, title) => {
    const before = TavrikStore.getLastStep()
    await isOver
    await TavrikStore.whenChangesAreNoted()
    const [step, change] = [TavrikStore.getLastStep(), TavrikStore.getNextChange('undo')]
    if (!step || step === before || !change) return
    offer?.dismiss()
    if (peek(ToastService.toasts$).some(({ offersUndo }) => offersUndo)) return
    offer = offerUndo({ TavrikStore, ToastService }, { title: title ?? nameChange(change), step })
  })
}

/** They leave their entries in the list. */
const staying: readonly string[] = ['UPDATE_LIST_ENTRY', 'REORDER_LIST_ENTRY', 'BULK_ACTION_LIST_ENTRIES']

async function whenSent(store: Needs<'TavrikStore'>['TavrikStore']): Promise<void> {
  const end = Date.now() + maxWaitMs
  while (store.isOnline() && Date.now() < end && !(await store.isQueueEmpty())) await delay(100)
}

/**
 * An automation may have archived the entries because of what was taken back now, or somebody has moved them: nobody would
 * see that they have changed again.
 */
async function findGone(
  store: Needs<'TavrikStore'>['TavrikStore'],
  { action, identifiers, entryUuids }: NonNullable<ReturnType<typeof store.getNextChange>>,
): Promise<Parameters<Toast['update']>[0] | undefined> {
  if (!staying.includes(action)) return undefined
  const { listId, uuid } = identifiers as { listId: number; uuid?: string }
  const uuids = uuid ? [uuid] : [...(entryUuids ?? [])]
  const entries = store.entries({ listId })
  const load = async () =>
    uuids.length ? await entries.loadViaUUID({ uuids, allowDeprecated: true }).catch(() => []) : []
  const isArchived = ({ deprecated_at, movedTo }: ListEntry) => deprecated_at && !movedTo
  let found = await load()
  if (found.some(isArchived)) {
    // With the change the server takes back what a rule has done because of it.
    await whenSent(store)
    found = await load()
  }
  const archived = found.filter(isArchived)
  if (archived.length) {
    const listEntryUuids = archived.map(each => each.uuid)
    return {
      message: text('REVERT.IS_ARCHIVED'),
      showCustomButton: true,
      customButtonText: text('BUTTONS.RESTORE'),
      onCustomButtonClicked: () => void store.dispatch(entries.restore({ listEntryUuids })),
    }
  }
  const movedTo = found.find(entry => entry.movedTo)?.movedTo
  if (!movedTo) return undefined
  const list = await store
    .list({ id: movedTo.listId })
    .load()
    .catch(() => undefined)
  return { message: text('REVERT.IS_MOVED', { list: list?.name ?? textEllipsis }) }
}

function sayWhy(error: unknown): string {
  if (error instanceof TavrikError) {
    if (error.key === 'FORBIDDEN') return text('REVERT.IS_FORBIDDEN')
    return error.key === 'BAD_REQUEST' ? text('REVERT.IS_LASTING') : describeError(error)
  }
  return text(String(error).includes('in progress') ? 'REVERT.IS_BUSY' : 'REVERT.NOTHING_LEFT')
}
