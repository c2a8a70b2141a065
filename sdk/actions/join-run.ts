/** Changes of one record that follow each other directly go to the server as one. */
import { isEmptyObject, isEqual, isPlainObject, pick } from 'es-toolkit'
import { baseOf } from '#contract/base'
import type { QueuedAction } from '#contract/store'
import { joinFieldChanges } from '#shared/elements/change-settings'
import { canJoinFormChanges, type FormChange, joinFormChanges } from '#shared/forms/form-change'
import { joinSettingsChanges } from '#shared/settings/chat-settings'
import { joinViewChanges } from '#shared/views/map-nodes'

type Fields = Record<string, unknown>

/** What these have in common. */
const alike = [
  'action',
  'identifiers',
  'failSilently',
  'manualErrorHandling',
  'priority',
  'availableOffline',
] as const satisfies (keyof QueuedAction)[]
/** What an undo takes back is none of what comes before or behind it. */
const isUntouched = ({ wasSent, error, transactionId, dependentOnTransactionId, payload }: QueuedAction) =>
  !wasSent && !error && !transactionId && !dependentOnTransactionId && !baseOf((payload ?? {}) as object).undoes

/**
 * Each holds only what it changes. Settings are merged by key on the server, too; those of a view may replace the former
 * ones.
 */
function layUnder(earlier: QueuedAction, later: QueuedAction): Fields {
  const [under, over] = [earlier.payload, later.payload] as unknown as [Fields, Fields]
  const joined = joinFields(later.resource, under, over)
  // Whoever changes something twice has their own first change before them at the second.
  const [earlierBase, laterBase] = [under, over].map(payload => baseOf<Fields>(payload).values) as [Fields?, Fields?]
  const values: Fields = { ...laterBase, ...earlierBase }
  if (laterBase?.settings) values.settings = { ...laterBase.settings, ...(earlierBase?.settings as object) }
  return isEmptyObject(values) ? joined : { ...joined, base: { ...baseOf(over), values } }
}
function joinFields(resource: QueuedAction['resource'], under: Fields, over: Fields): Fields {
  if (resource.endsWith('VIEW')) {
    const joined = joinViewChanges(under, over)
    return under.formChange && over.formChange
      ? { ...joined, formChange: joinFormChanges(under.formChange as FormChange, over.formChange as FormChange) }
      : joined
  }
  if (resource === 'LIST_ELEMENT') return joinFieldChanges(under, over)
  const payload: Fields = joinSettingsChanges(under, over) as Fields
  if (isPlainObject(under.settings) && isPlainObject(over.settings))
    payload.settings = { ...under.settings, ...over.settings }
  return payload
}

const formChangeOf = ({ payload }: QueuedAction) => (payload as { formChange?: FormChange } | undefined)?.formChange
function fitInOneRequest(earlier: QueuedAction, later: QueuedAction): boolean {
  const change = formChangeOf(earlier)
  const next = formChangeOf(later)
  return !change || !next || canJoinFormChanges(change, next)
}

/**
 * The last of the run that begins with this action, with all that the others change. The same action where there is no
 * run.
 * `isWhole`: each says everything, also by what it leaves out.
 */
export function joinRun(queue: readonly QueuedAction[], first: QueuedAction, isWhole: boolean): QueuedAction {
  if (!isUntouched(first)) return first
  let joined = first
  for (const next of queue.slice(queue.indexOf(first) + 1)) {
    if (!isUntouched(next) || !isEqual(pick(next, alike), pick(first, alike)) || !fitInOneRequest(joined, next)) break
    const payload = isWhole ? next.payload : layUnder(joined, next)
    joined = {
      ...next,
      payload,
      joined: [...(joined.joined ?? []), joined.uuid, ...(next.joined ?? [])],
    } as unknown as QueuedAction
  }
  return joined
}
