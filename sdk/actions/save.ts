/** Asks the server for one action, or for all of a transaction at once. */
import { uniqBy } from 'es-toolkit'
import type { ReplacedName } from '#contract/lists'
import type { QueuedAction } from '#contract/store'
import { TavrikError } from '#shared/errors/errors'
import type { Ask, Collaborators, DataStep, Replaced } from '../interfaces'
import { OfflineError } from '../transport/tavrik-fetch'
import { type AnyHandler, actedOf } from './handlers'
import type { OptimisticView } from './optimistic-view'
import type { Queue } from './queue'
import { takeSecrets, withSecrets } from './secrets'

/** One action, or the actions of one transaction in their order. */
export type QueuedTransaction = readonly [QueuedAction, ...QueuedAction[]]

/**
 * What sending brought back. Nothing is written to the confirmed data until the caller runs
 * `merge` with a step.
 */
export interface SaveResult {
  /** For whoever waits for it. */
  result: unknown
  /** What colleagues had entered before, and nobody here had seen. */
  replaced?: readonly Replaced[]
  /** Those that the server has left out, by their uuid. */
  refused?: ReadonlyMap<string, TavrikError>
  /** Lays the answer into the confirmed data. */
  merge(step: DataStep): void
}

interface Parts {
  queue: Queue
  view: OptimisticView
  getHandler(name: string): AnyHandler
}

/** `isOver`: another person works here by now. */
export function makeSave(
  { tavrikFetch }: Collaborators,
  { queue, view, getHandler }: Parts,
): (actions: QueuedTransaction, isOver: () => boolean) => Promise<SaveResult> {
  // Runs the handler's own `save`, which may ask several times, and separates what it answers into
  // the result and what was replaced.
  async function saveAlone(action: QueuedAction, isOver: () => boolean): Promise<SaveResult> {
    const { save, merge } = getHandler(action.action)
    /** A save can ask several times: what belongs to one person never goes on as another. */
    const whileHere = (ask: Ask) =>
      ((...asked: Parameters<Ask>) => (isOver() ? Promise.reject(new OfflineError()) : ask(...asked))) as Ask
    // Filled by `noteReplaced` while the save runs. A `replacedName` in the answer takes
    // precedence over it below.
    let replaced: readonly Replaced[] = []
    const answer = await save({
      ...actedOf(action),
      data: view.getData(),
      ask: whileHere(tavrikFetch.forAction(action)),
      askQuietly: whileHere(tavrikFetch.forAction(action, { isQuiet: true })),
      noteReplaced(noted) {
        // Records that name no former name, text or values hold nothing to lead back to, and are
        // dropped.
        replaced = noted.filter(each => 'replacedName' in each || each.replacedText || each.replacedValues)
      },
      // Lets a save change the payload of its action while it is under way, both in what is shown
      // and in the queue.
      async updatePayload(payload) {
        const queued = queue.find(action.uuid)
        // The action may have left the queue in the meantime; then there is nothing to update.
        if (!queued) return
        // The action was sent with its secrets, so a payload derived from it can contain them.
        // They are taken out before it goes to the view and the queue.
        const { open } = takeSecrets({ ...queued, payload } as QueuedAction)
        view.replace(open)
        await queue.update([open])
      },
    })
    // An answer of null or undefined is read as an empty object, so that taking it apart cannot
    // fail.
    const { replacedName, ...named } = (answer ?? {}) as Partial<ReplacedName>
    const isRenamed = replacedName !== undefined
    const result = isRenamed ? named : answer
    return {
      result,
      replaced: isRenamed ? [{ ...named, replacedName } as ReplacedName] : replaced,
      merge(step) {
        // A handler's `merge` is called even when the result is empty. Without one, a result is
        // stored under the action's own resource and identifiers, and an empty one writes nothing.
        if (merge) merge(step, result, actedOf(action))
        else if (result) step.set(action.resource, action.identifiers as never, result as never)
      },
    }
  }

  // Sends a whole transaction in one request. As it asks just once, it needs no check whether
  // another person has taken over in between.
  async function saveTogether(actions: QueuedTransaction): Promise<SaveResult> {
    // Actions without a captcha drop out, and the same solution on three actions counts once.
    const captchas = uniqBy(
      actions.flatMap(({ captcha }) => captcha ?? []),
      ({ solution }) => solution,
    )
    if (captchas.length > 1) console.warn('Found more actions with a captcha solution than expected.')
    // The request goes under the uuid of the first action, so the order of the transaction has to
    // stay the same when it is sent again.
    const ask = tavrikFetch.forAction({ uuid: actions[0].uuid, captcha: captchas[0] ?? null })
    // Just these four fields of an action go into the body; its captcha travels with the request
    // instead.
    const sent = actions.map(({ uuid, action, identifiers, payload }) => ({ uuid, action, identifiers, payload }))
    // The first action speaks for the transaction. The field is left out rather than sent as
    // false.
    const body = { actions: sent, ...(actions[0].isDivisible && { isDivisible: true }) }
    const answer = await ask('POST actions', body)
    const { entriesPerList, lists, workspaces, currentUser, refused = [], replaced } = answer
    return {
      result: null,
      replaced,
      refused: new Map(refused.map(({ uuid, error }) => [uuid, TavrikError.from(error)])),
      merge(step) {
        // Each entry names its own list, so the keys of `entriesPerList` are not needed.
        for (const entry of Object.values(entriesPerList ?? {}).flat())
          step.set('LIST_ENTRY', { listId: entry.listId, uuid: entry.uuid }, entry)
        // Workspaces and lists are stored by id, so one without an id has no place and is passed
        // over.
        for (const workspace of workspaces ?? [])
          if (workspace.id !== undefined) step.set('WORKSPACE', { id: workspace.id }, workspace)
        for (const list of lists ?? []) if (list.id !== undefined) step.set('LIST', { id: list.id }, list)
        if (currentUser) step.set('CURRENT_USER', {}, currentUser)
      },
    }
  }

  return (actions, isOver) => {
    // The queue holds secrets apart from the actions, by uuid; they are joined again right before
    // sending.
    const sent = actions.map(action =>
      withSecrets(action, queue.getSecrets(action.uuid)),
    ) as unknown as QueuedTransaction
    // The first action decides. A transaction of one still goes through `saveTogether`; without a
    // `transactionId` just the first action is sent, so several must bear one.
    return sent[0].transactionId ? saveTogether(sent) : saveAlone(sent[0], isOver)
  }
}
