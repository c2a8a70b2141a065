/**
 * A server for tests of screens that agrees with the store: it answers an action with what the store shows already, and
 * numbers new records. What no store can know is answered by the test. It can refuse, wait and be out of reach.
 */
import { groupBy } from 'es-toolkit'
import {
  type ActionName,
  type AnswerOf,
  type AskArguments,
  findAction,
  type RequestName,
  type ResourceName,
} from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement, Workspace } from '#contract/lists'
import type { User } from '#contract/users'
import { type ErrorKey, TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { describeChange } from '../actions/describe-change'
import { makeHandlers } from '../actions/find-handlers'
import { type AnyActed, type AnyHandler, canBeShown, type Handlers } from '../actions/handlers'
import { joinRun } from '../actions/join-run'
import { findNotices } from '../actions/notices'
import type { AnyAction, Ask, Collaborators, ConnectionState, DataStep, RecordChange } from '../interfaces'
import { OfflineError } from '../transport/tavrik-fetch'

type Answer<Name extends RequestName> = (...asked: AskArguments<Name>) => AnswerOf<Name> | Promise<AnswerOf<Name>>

/** What tests do with it. */
export interface AgreeingServer {
  /** Every action that arrived, in order. */
  actions: AnyAction[]
  /** Answers a request that no store can answer, such as one for statistics. */
  answer<Name extends RequestName>(request: Name, answer: Answer<Name>): void
  /** Of this action, the next ones fail. */
  refuseNext(action: ActionName, error: ErrorKey, times?: number): void
  /** Actions wait until the returned function is called. */
  hold(): () => void
  /** There is no connection until this is called with false. */
  cut(isCut: boolean): void
  /** Somebody else does this on another device. */
  doElsewhere(action: AnyAction): Promise<void>
  /** Changes any records, as if the server had sent them. */
  change(write: (step: DataStep) => void, user?: User): Promise<void>
  /** For what pages ask by themselves, beside the store. */
  ask: Ask
}

const firstNewId = 1_000_000
/** Made on the device, without an id until the server answers. */
const madeHere: readonly ResourceName[] = [
  'LIST_ACTIVITY',
  'LIST_ENTRY',
  'LIST_FILTER',
  'USER_VIEW',
  'VIEW',
  'WORKSPACE_ACTIVITY',
  'WORKSPACE_VIEW',
]

const changedRecords = (changes: readonly RecordChange[], resource: ResourceName): unknown[] =>
  changes.flatMap(change => (change.resource === resource && change.after ? [change.after] : []))

export function makeAgreeingServer(
  collaborators: Collaborators,
  onConnectionChanged: (state: ConnectionState) => void,
) {
  const { inMemoryDb } = collaborators
  const actions: AnyAction[] = []
  const answers = new Map<string, (...asked: never[]) => unknown>()
  const refusals: { action: ActionName; error: ErrorKey }[] = []
  const ids = new Map<string, number>()
  let isOnline = true
  let held: Promise<void> | undefined
  let handlers: Handlers | undefined

  const getConnection = (): ConnectionState => ({ onLine: isOnline, status: isOnline ? 200 : -1 })
  const findHandler = (name: string): AnyHandler | undefined => {
    handlers ??= makeHandlers(collaborators)
    return handlers.get(name)
  }

  /** The same one whenever the change is worked out. */
  function idOf(uuid: string): number {
    // The size is read before the uuid goes in, so the first record gets 1000000 and the second
    // 1000001. Entries are never removed, so no number is given twice. A repeated uuid gets its
    // old number, which answerAction and merge rely on: both work out the same change.
    if (!ids.has(uuid)) ids.set(uuid, firstNewId + ids.size)
    return ids.get(uuid) as number
  }
  const numbering = (step: DataStep): DataStep => ({
    get: (resource, identifiers) => step.get(resource, identifiers),
    set(resource, identifiers, value) {
      const record = value as { uuid?: string; id?: number } | null
      // A null value has no uuid and passes through unchanged, as does a record that already has
      // an id. Lists and workspaces are not in madeHere, so they are not numbered here.
      const isNew = madeHere.includes(resource) && record?.uuid !== undefined && record.id === undefined
      step.set(resource, identifiers, isNew ? ({ ...record, id: idOf(record.uuid as string) } as never) : value)
    },
  })

  async function receive(name: string, { identifiers, payload }: AnyActed): Promise<void> {
    // The wait comes first, so an action held while the test cuts the connection fails with
    // OfflineError once released. That check comes before the refusals, so being offline uses none
    // up. Actions that fail in either way are not recorded in actions.
    await held
    if (!isOnline) throw new OfflineError()
    const place = refusals.findIndex(({ action }) => action === name)
    // Takes out one refusal, the oldest for this action; with two registered, the first two
    // attempts fail and the third gets through.
    const [refusal] = place < 0 ? [] : refusals.splice(place, 1)
    if (refusal) throw new TavrikError(refusal.error)
    actions.push({ action: name, identifiers, payload } as AnyAction)
  }

  function answerAction(name: string, handler: AnyHandler, action: AnyActed): unknown {
    // The change is worked out here just for the answer; the step that merge receives gets it
    // again there. Without an optimistic function nothing changes, and the answer is read from the
    // state as it is.
    const { state, changes } = inMemoryDb.getData().change(step => handler.optimistic?.(numbering(step), action))
    if (handler.optimisticServerResponse) return handler.optimisticServerResponse(state, action)
    const resource = findAction(name)?.resource as ResourceName
    if (resource === 'LIST_ENTRIES') return changedRecords(changes, 'LIST_ENTRY')
    return state.get(resource, action.identifiers as never) ?? null
  }

  /** What could not be shown without the server is saved as always, with the answers of the test. */
  function agreeing(name: string, handler: AnyHandler): AnyHandler {
    // The uuids of calls that save answered from the store. merge needs them to tell such a
    // result, whose change it works out again, from one that came from handler.save and has to be
    // written.
    const agreed = new Set<string>()
    return {
      ...handler,
      async save(call) {
        // Comes before the choice below, so that hold, cut and refuseNext also apply to actions
        // that the real handler saves.
        await receive(name, call)
        if (!canBeShown(handler, inMemoryDb.getData(), call as never)) return handler.save(call)
        agreed.add(call.uuid)
        return answerAction(name, handler, call)
      },
      merge(step, result, action) {
        // Runs the optimistic change on the step given to merge, with ids for new records; result
        // itself is ignored.
        if (agreed.has(action.uuid)) handler.optimistic?.(numbering(step), action)
        else if (handler.merge) handler.merge(step, result, action)
        else if (result)
          step.set(findAction(name)?.resource as ResourceName, action.identifiers as never, result as never)
      },
    }
  }

  async function answerTransaction({ actions: sent }: { actions: readonly (AnyActed & { action: string })[] }) {
    // All actions are received before any change is worked out. If the second of three is refused,
    // the whole request fails, yet the first stays in actions.
    for (const each of sent) await receive(each.action, each)
    const timestamp = new Date().toISOString()
    // One step serves all of them, so an action can build on a record that an earlier one has just
    // made.
    const { state, changes } = inMemoryDb.getData().change(step => {
      for (const each of sent) findHandler(each.action)?.optimistic?.(numbering(step), { ...each, timestamp })
    })
    return {
      entriesPerList: groupBy(changedRecords(changes, 'LIST_ENTRY') as ListEntry[], ({ listId }) => listId),
      lists: changedRecords(changes, 'LIST'),
      workspaces: changedRecords(changes, 'WORKSPACE'),
      currentUser: state.get('CURRENT_USER', {}),
    }
  }

  const ask = (async (name: string, ...asked: never[]) => {
    // Lets the caller's synchronous code finish, so a cut made directly after the call still stops
    // this request.
    await Promise.resolve()
    if (!isOnline) throw new OfflineError()
    const answer = answers.get(name)
    if (!answer)
      throw new TavrikError('UNKNOWN_ERROR', `This test gives no answer to ${name}: server.answer('${name}', …)`)
    // A copy, so that the receiver cannot alter an object that the test keeps and may give out
    // again.
    return structuredClone(await answer(...asked))
  }) as Ask

  const made = <Values extends object>(values: Values & { uuid?: string }) => {
    const uuid = values.uuid ?? createUUID()
    return { sortOrder: 0, visibility: 0, ...values, uuid, id: idOf(uuid) }
  }
  function addElements(given: readonly ListElement[], { listAllId }: { listAllId: number }): ListElement[] {
    const present = Object.values(inMemoryDb.getData().get('LIST_ELEMENTS', { listId: listAllId }) ?? {})
    // With three elements present, two new ones get sortOrder 4 and 5, whatever they were sent
    // with. The present ones come back too.
    return [...present, ...given.map((element, index) => made({ ...element, sortOrder: present.length + index + 1 }))]
  }
  const usualAnswers: Record<string, (...asked: never[]) => unknown> = {
    'GET auth/currentuser': () => inMemoryDb.getData().get('CURRENT_USER', {}),
    'GET users/me/reminders': ({ overdue }: { overdue?: boolean } = {}) =>
      overdue ? { reminders: [], remainingReminderCount: 0 } : [],
    'GET users/me/reminders/templates': () => [],
    'POST actions': answerTransaction,
    'POST lists/:listAllId/elements': addElements,
    'POST workspaces': (workspace: Partial<Workspace>) =>
      made({ resourceType: 'folder', parentWorkspaceId: null, ...workspace }),
    'POST workspaces/:workspaceAllId/lists': (list: Partial<List>, { workspaceAllId }: { workspaceAllId: number }) =>
      made({ resourceType: 'database', ...list, workspaceId: workspaceAllId }),
  }
  // These share the map with answer(), so a test can replace one by giving its own for the same
  // request.
  for (const [name, answer] of Object.entries(usualAnswers)) answers.set(name, answer)

  const controls: AgreeingServer = {
    actions,
    answer: (request, answer) => void answers.set(request, answer as never),
    refuseNext: (action, error, times = 1) =>
      void refusals.push(...Array.from({ length: times }, () => ({ action, error }))),
    hold() {
      let release = () => {}
      // The executor runs at once, so release is the real resolver before hold returns. held stays
      // set after the release, but awaiting a settled promise costs no more than a microtask.
      held = new Promise(resolve => {
        release = resolve
      })
      return () => release()
    },
    cut(isCut) {
      isOnline = !isCut
      onConnectionChanged(getConnection())
    },
    // Does not pass through receive: it is not recorded in actions, and hold, cut and refuseNext
    // do not touch it.
    doElsewhere: ({ action, identifiers, payload }) =>
      inMemoryDb.update(step => {
        const done = { identifiers, payload, timestamp: new Date().toISOString(), uuid: createUUID() }
        findHandler(action)?.optimistic?.(numbering(step), done)
      }),
    change: (write, user) => inMemoryDb.update(write, user && { user }),
    ask,
  }
  const agreeingHandlers = new Map<string, AnyHandler>()
  return {
    controls,
    /** Reads all that the device holds. */
    loadAll() {
      const workspaces = inMemoryDb.getData().get('WORKSPACES_WITH_LISTS', {}) ?? []
      return inMemoryDb.ensureStatesAreLoaded({
        listIds: workspaces.flatMap(({ lists = [] }) => lists.map(({ id }) => id)),
        workspaceIds: workspaces.map(({ id }) => id),
      })
    },
    getConnection,
    handlers: {
      load: async () => {},
      joinRun,
      describeChange,
      findNotices,
      get(name: string): AnyHandler | undefined {
        const handler = findHandler(name)
        // One wrapper per name is kept because the agreed uuids live in it. With a fresh one at
        // each lookup, merge could miss that save had answered the call from the store.
        if (handler && !agreeingHandlers.has(name)) agreeingHandlers.set(name, agreeing(name, handler))
        return agreeingHandlers.get(name)
      },
    },
  }
}
