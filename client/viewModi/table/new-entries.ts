/**
 * Entries that are typed into the rows which add one. Each exists from its first text on, so an empty line leaves
 * nothing behind; and whatever is typed next finds its entry, also while the store does not know it yet.
 */
import { chunk, omit, omitBy } from 'es-toolkit'
import type { CellContext } from '#client/controls'
import { ObservableValue, peek, type Scope, type Stop, text } from '#client/core'
import { withoutSearch } from '#client/filters'
import { nameInSentence, type OpenEntries } from '#client/lists'
import type { FilterTree, ListEntry, NewEntry } from '#contract/entries'
import { createUUID } from '#shared/utils/random'
import type { TableContext } from './beside'

interface NewEntriesInputs {
  context: TableContext
  entries: OpenEntries
  /** What the entries of a group have in common. */
  getFilter(groupKey: string): FilterTree | null
  isInTree(): boolean
  /** What every new entry has, unless something else is typed. */
  getValues(): NewEntry
}

/** What the server refuses leaves those of other steps alone. */
const madeInOneStep = 100

export type NewEntries = ReturnType<typeof makeNewEntries>

export function makeNewEntries(scope: Scope, { context, entries, getFilter, isInTree, getValues }: NewEntriesInputs) {
  const store = scope.service('TavrikStore')
  const toasts = scope.service('ToastService')
  const users = scope.service('AuthenticationService')
  const listId = peek(context.list$).id
  /** The next entry of each group, for whoever types there. */
  const nextEntries = new Map<string, ListEntry>()
  /** On their way to the store. */
  const coming$ = ObservableValue<ReadonlyMap<string, ListEntry>>(new Map())
  const savings = new Map<string, Promise<unknown>>()
  let last: Promise<unknown> = Promise.resolve()
  let made: string | undefined

  // A search may not let them pass. They stay in sight where they were typed, until people look for something else.
  const shown: Stop[] = []
  const letGo = () => {
    for (const stop of shown.splice(0)) stop()
  }
  scope.own(context.filterTree$.onChange(letGo))
  scope.own(letGo)

  const version$ = ObservableValue(0)
  function nextIn(groupKey: string): ListEntry {
    version$.getValue()
    const next = nextEntries.get(groupKey) ?? { uuid: createUUID(), listId, sortOrder: 0 }
    nextEntries.set(groupKey, next)
    return next
  }

  /** What all new entries of the group have, so that the filter lets them pass. */
  async function findShared(groupKey: string): Promise<NewEntry> {
    const filter = withoutSearch(getFilter(groupKey) ?? {})
    const wanted: NewEntry = filter
      ? await store
          .entries({ listId })
          .tryToMatchFilter({ listEntry: { listId }, filter, userId: peek(users.currentUser$)?.id })
      : {}
    return { ...getValues(), ...wanted }
  }

  async function save(groupKey: string, uuid: string, values: NewEntry): Promise<void> {
    const shared = await findShared(groupKey)
    await store.dispatch(
      store.entry({ listId, uuid }).create({ ...shared, ...values, ...(!isInTree() && { sortOrder: 'highest' }) }),
    )
  }

  function tellFailure(count: number, values: NewEntry, tryAgain: () => void): void {
    const typed = Object.values(values).find(value => typeof value === 'string' || typeof value === 'number')
    toasts.error(text('TABLE_VIEW.NOT_CREATED', { name: nameInSentence(peek(context.list$), count) }), {
      message: String(typed ?? ''),
      action: { title: text('TABLE_VIEW.TRY_AGAIN'), onPress: tryAgain },
    })
  }

  function create(groupKey: string, entry: ListEntry, values: NewEntry): Promise<unknown> {
    nextEntries.delete(groupKey)
    version$.setValue(peek(version$) + 1)
    coming$.setValue(new Map(peek(coming$)).set(entry.uuid, { ...entry, ...values }))
    shown.push(entries.showDespiteFilter(entry.uuid))
    // In the order in which they were typed.
    const saving = last.then(() => save(groupKey, entry.uuid, values))
    last = saving.catch(() => {})
    savings.set(entry.uuid, last)
    void last.then(() => savings.delete(entry.uuid))
    return saving.catch(error => {
      console.error('An entry was not created', error)
      tellFailure(1, values, () => void create(groupKey, { ...entry, uuid: createUUID() }, values))
    })
  }

  /**
   * Many in few steps: the store and the screen would take a while for each. One undo takes all of them back. Answers with
   * their uuids.
   */
  /** `otherwise`: for each the fields that are to be something else than what the group stands for. */
  function createAll(
    groupKey: string,
    all: readonly NewEntry[],
    otherwise: readonly (readonly string[])[] = [],
  ): Promise<readonly string[]> {
    const made = all.map((values, index) => ({ values, uuid: createUUID(), others: otherwise[index] ?? [] }))
    for (const { uuid } of made) shown.push(entries.showDespiteFilter(uuid))
    const saving = last.then(async () => {
      const shared = await findShared(groupKey)
      const complete = made.map(({ values, uuid, others }) => {
        const fitting = omitBy(shared, (_, name) => others.some(field => name.startsWith(`${field}_`)))
        return { ...fitting, ...values, uuid }
      })
      await store.dispatchTogether(
        chunk(complete, madeInOneStep).map(some => store.entries({ listId }).create(some)),
        { isDivisible: true },
      )
      return made.map(({ uuid }) => uuid)
    })
    last = saving.catch(() => {})
    return saving.catch(error => {
      console.error('Pasted entries were not created', error)
      tellFailure(all.length, all[0] ?? {}, () => void createAll(groupKey, all, otherwise))
      return []
    })
  }

  return {
    /** The next entry of this group, which saving a value makes. */
    nextIn,
    /** An entry that the table does not show yet. */
    findComing: (uuid: string) => coming$.getValue().get(uuid),
    /** The entry that the text which was just saved has made. Answers it once. */
    takeMade(): string | undefined {
      const uuid = made
      made = undefined
      return uuid
    },
    /** Saves values of entries that are still to be made, or on their way, too. */
    savingTo: (cellContext: CellContext): CellContext => ({
      ...cellContext,
      async save(entry, values) {
        const [groupKey] = [...nextEntries].find(([, { uuid }]) => uuid === entry.uuid) ?? []
        if (groupKey !== undefined) {
          made = entry.uuid
          return create(groupKey, nextIn(groupKey), omit(values, ['seen']))
        }
        await savings.get(entry.uuid)
        return cellContext.save(entry, values)
      },
    }),
    createAll,
  }
}
