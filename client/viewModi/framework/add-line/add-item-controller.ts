/**
 * Makes entries of what is typed, pasted or dropped into the add line. What was typed is either an entry or still
 * there.
 */
import { type Observable, ObservableValue, peek, type Scope, text } from '#client/core'
import { withoutSearch } from '#client/filters'
import { nameInSentence } from '#client/lists'
import type { ActionObject } from '#contract/define'
import type { FilterTree, ListEntry, NewEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { normalizeLineEnds } from '#shared/text/pasted-lines'
import { createUUID } from '#shared/utils/random'

export interface AddItemInputs {
  /** New entries go there. */
  list$: Observable<List>
  text$: ObservableValue<string>
  /** What a new entry holds. `indexInBuffer` counts those that are made together. */
  createListEntryPrototype(given: { list: List; text: string; indexInBuffer: number }): NewEntry | Promise<NewEntry>
  /** The present filter: a new entry is made to match it as far as it can. */
  getFilter(list: List): FilterTree | null | undefined
  onListEntriesCreated(entries: readonly ListEntry[]): void
  /** With both of them the entries become children of this one. */
  parentEntry$: Observable<ListEntry | null | undefined>
  parentElement$: Observable<ListElement | null | undefined>
  /** Whether a new entry comes to stand before the one that was made before it. */
  isNewestFirst(): boolean
}

type PreparedEntry = NewEntry & { listId: number; uuid: string }

export function makeAddItemController(scope: Scope, inputs: AddItemInputs) {
  const { list$, text$, parentEntry$, parentElement$ } = inputs
  const store = scope.service('TavrikStore')
  const toasts = scope.service('ToastService')
  const confirms = scope.service('TavrikConfirmService')
  const { getCurrentUserId } = scope.service('AuthenticationService')
  const events = scope.service('ApplicationEventBus')
  const runningCount$ = ObservableValue(0)
  const nameOf = (amount: number) => nameInSentence(peek(list$), amount)

  async function prepare(typed: string, indexInBuffer: number): Promise<PreparedEntry> {
    const list = peek(list$)
    const listId = list.id
    const given = await inputs.createListEntryPrototype({ list, text: typed, indexInBuffer })
    const now = new Date().toISOString()
    const wanted = { ...given, created_at: now, updated_at: now, uuid: given.uuid ?? createUUID(), listId }
    const filter = withoutSearch(inputs.getFilter(list) ?? {})
    const values = filter
      ? await store.entries({ listId }).tryToMatchFilter({ listEntry: wanted, filter, userId: getCurrentUserId() })
      : {}
    events.emit('tavrik-new-entry', wanted.uuid)
    return { ...wanted, ...values }
  }

  /** They stand on the screen in the order of the texts, whichever end of the list takes new entries. */
  async function createAll(texts: readonly string[]): Promise<PromiseSettledResult<ListEntry>[]> {
    const isReversed = inputs.isNewestFirst()
    const inTurn = isReversed ? texts.toReversed() : texts
    runningCount$.setValue(peek(runningCount$) + 1)
    try {
      const prepared = await Promise.allSettled(inTurn.map(prepare))
      const made = await dispatchAll(prepared)
      const entries = made.flatMap(each => (each.status === 'fulfilled' ? each.value : []))
      if (entries.length) inputs.onListEntriesCreated(isReversed ? entries.toReversed() : entries)
      return isReversed ? made.toReversed() : made
    } finally {
      runningCount$.setValue(peek(runningCount$) - 1)
    }
  }
  async function create(typed: string): Promise<ListEntry> {
    const [made] = await createAll([typed])
    if (made?.status !== 'fulfilled') throw made?.reason
    return made.value
  }

  /** Many leave in few requests, and one undo takes them back. */
  async function dispatchAll(
    prepared: readonly PromiseSettledResult<PreparedEntry>[],
  ): Promise<PromiseSettledResult<ListEntry>[]> {
    const entries = prepared.flatMap(each => (each.status === 'fulfilled' ? each.value : []))
    const actions = entries.map(creating)
    try {
      const [only] = actions
      const answers =
        only && actions.length === 1
          ? [await store.dispatch(only as ActionObject)]
          : await store.dispatchTogether(actions, { isDivisible: true })
      const made = new Map(entries.map((entry, index) => [entry, madeOf(entry, answers[index])]))
      return prepared.map(each =>
        each.status === 'fulfilled' ? { status: 'fulfilled', value: made.get(each.value) as ListEntry } : each,
      )
    } catch (reason) {
      return prepared.map(() => ({ status: 'rejected', reason }))
    }
  }
  function creating(entry: PreparedEntry) {
    const parent = peek(parentEntry$)
    const element = peek(parentElement$)
    if (!parent || !element) return store.entry(entry).create(entry)
    const { listId, uuid } = parent
    return store.entry({ listId, uuid }).createSubentry({ subentry: entry, listElementUuid: element.uuid })
  }
  /** In a transaction nobody waits for the server, and where the parent is not held there is no answer yet. */
  const madeOf = (entry: PreparedEntry, answer: unknown): ListEntry => {
    const { subentry, ...own } = (answer ?? {}) as Partial<ListEntry> & { subentry?: ListEntry }
    return subentry ?? ({ sortOrder: 0, ...entry, ...own } as ListEntry)
  }

  /** Enter. The line is free for the next entry at once; a text that could not be saved comes back. */
  async function save(): Promise<void> {
    const typed = peek(text$).trim()
    if (!typed) return
    text$.setValue('')
    try {
      await create(typed)
    } catch (error) {
      console.error('Entry could not be created', error)
      const isFree = peek(text$) === ''
      if (isFree) text$.setValue(typed)
      toasts.error(text('ADD_ENTRY_CONTROL.NOT_SAVED', { name: nameOf(1) }), {
        message: typed,
        action: isFree ? undefined : { title: text('ADD_ENTRY_CONTROL.TRY_AGAIN'), onPress: () => void retry(typed) },
      })
    }
  }
  async function retry(typed: string): Promise<void> {
    const next = peek(text$)
    text$.setValue(typed)
    await save()
    if (!peek(text$)) text$.setValue(next)
  }

  const confirmCreation = (kind: 'PASTE_LINES' | 'FILE_DROP', count: number, cancelButtonText: string) =>
    confirms.confirmAsBoolean({
      title: text(`ADD_ENTRY_CONTROL.${kind}_CONFIRMATION.TITLE`, { count }),
      text: text(`ADD_ENTRY_CONTROL.${kind}_CONFIRMATION.QUESTION`, { count, name: nameOf(2) }),
      okButtonText: text('ADD_ENTRY_CONTROL.CREATE_ENTRIES', { count, name: nameOf(count) }),
      okButtonClass: 'tavrik-button--primary',
      cancelButtonText,
    })

  /** The field holds the pasted text by now. Pasted into other words it is no list of entries. */
  async function createEntriesForLines(pasted: string, lines: readonly string[]): Promise<void> {
    if (normalizeLineEnds(pasted).trim() !== normalizeLineEnds(peek(text$)).trim()) return
    const isWanted =
      lines.length > 1 &&
      (await confirmCreation('PASTE_LINES', lines.length, text('ADD_ENTRY_CONTROL.PASTE_LINES_CONFIRMATION.EDIT')))
    if (!isWanted) return
    text$.setValue('')
    const made = await createAll(lines)
    const left = lines.filter((_, index) => made[index]?.status === 'rejected')
    if (!left.length) return
    text$.setValue([...left, peek(text$)].filter(Boolean).join('\n'))
    toasts.error(text('ADD_ENTRY_CONTROL.PASTE_LINES_CONFIRMATION.CREATION_ERROR'), { message: left.join('\n') })
  }

  async function createEntriesForFiles(files: readonly File[]): Promise<void> {
    const { length: count } = files
    if (!count) return
    const one = text('ADD_ENTRY_CONTROL.CREATE_ENTRIES', { count: 1, name: nameOf(1) })
    const isOneEach = count === 1 || (await confirmCreation('FILE_DROP', count, one))
    const list = peek(list$)
    const elementcategories = [elementcategoriesByName.Files]
    const { getOrCreateFileElementForList } = scope.service('ListElementGenerator')
    const element = await getOrCreateFileElementForList({ list, elementcategories })
    const typed = peek(text$).trim()
    text$.setValue('')
    // They go with the entry when its making is undone.
    const upload = ({ listId, uuid }: ListEntry, files: readonly File[]) =>
      scope.service('TavrikFileUploadService').uploadFilesForEntry({
        listId,
        entryUUID: uuid,
        elementUUID: element.uuid,
        files,
        manualErrorHandling: false,
        addToUndoStack: false,
      })
    const usual = () =>
      text('ADD_ENTRY_CONTROL.FILE_DROP_CONFIRMATION.DEFAULT_TEXT', {
        moment: scope.service('FormatService').formatDateTime(Date.now()),
      })
    // Each with its files.
    const wanted = isOneEach
      ? files.map(file => ({ title: typed || file.name || usual(), files: [file] }))
      : [{ title: typed || usual(), files }]
    const made = await createAll(wanted.map(({ title }) => title))
    const failed = wanted.filter(({ files }, index) => {
      const each = made[index]
      if (each?.status === 'fulfilled') void upload(each.value, files)
      return each?.status !== 'fulfilled'
    })
    if (!failed.length) return
    if (typed && peek(text$) === '') text$.setValue(typed)
    toasts.error(text('ADD_ENTRY_CONTROL.NOT_SAVED', { name: nameOf(failed.length) }), {
      message: failed.flatMap(({ files }) => files.map(({ name }) => name)).join('\n'),
    })
  }

  return {
    isCreating$: scope.ComputedObservableValue(() => runningCount$.getValue() > 0),
    create,
    save,
    createEntriesForLines,
    createEntriesForFiles,
  }
}
