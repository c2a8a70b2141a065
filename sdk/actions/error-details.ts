import type { ActionErrorDetails, QueuedAction } from '#contract/store'
import { type ErrorKey, errorKeyOf, TavrikError } from '#shared/errors/errors'
import type { Collaborators, Data, ErrorMessage } from '../interfaces'
import { type AnyHandler, actedOf, canBeShown } from './handlers'

/** So the server refuses a list that was archived, or is not shared with the user any more. */
const goneErrors: readonly ErrorKey[] = ['NOT_FOUND', 'FORBIDDEN', 'LIST_IS_DEPRECATED']

/** Says in words what failed, for the person who decides whether to try again. */
export function explainFailure(
  action: QueuedAction | undefined,
  data: Data,
  getHandler: (name: string) => AnyHandler,
): ActionErrorDetails {
  if (!action) throw new TavrikError('NOT_FOUND', 'This action is not in the queue.')
  const { error } = action
  if (!error) throw new TavrikError('NOT_FOUND', 'This action does not have an error attached to it.')
  const handler = getHandler(action.action)
  const { listId } = action.identifiers as { listId?: number }
  const isKept = listId === undefined || data.get('LIST_SYNCHRONIZATION', { listId })?.wasSynchronizedAtLeastOnce
  const isListGone =
    listId !== undefined && goneErrors.includes(errorKeyOf(error.code)) && !data.get('LIST', { id: listId })
  const explain = (): ErrorMessage => {
    if (action.missingSecrets) return { translateId: 'STORE.ERROR_MESSAGES.SECRET_NEEDED' }
    try {
      return (
        handler.getErrorMessage?.(data, actedOf(action), error) ?? { translateId: 'ERRORS.UNKNOWN_ERROR.DESCRIPTION' }
      )
    } catch {
      // What it wants to name may be gone.
      return { translateId: 'ERRORS.UNKNOWN_ERROR.NAME' }
    }
  }
  return {
    code: error.code,
    serverSideErrorMessage: error.message || error.description,
    actionIsAvailableOffline: Boolean(isKept) && canBeShown(handler, data, action),
    ...(isListGone && { isListGone }),
    ...explain(),
  }
}

/** They name an entry that the server gets with them: refused, it was never there. */
const creatingActions: readonly string[] = ['CREATE_LIST_ENTRY', 'SUBMIT_LIST_ENTRY_FORM']

/** The server alone knows: what is held here is older than its refusal. */
export async function findWhetherEntryIsGone(
  { tavrikFetch }: Pick<Collaborators, 'tavrikFetch'>,
  action: QueuedAction | undefined,
): Promise<boolean> {
  if (!action?.about || !action.error || !goneErrors.includes(errorKeyOf(action.error.code))) return false
  if (creatingActions.includes(action.action)) return false
  const { listId } = action.identifiers as { listId: number }
  const address = { listAllId: listId, entryAllId: action.about.uuid }
  return tavrikFetch
    .forAction(action)('GET lists/:listAllId/entries/:entryAllId', address)
    .then(
      () => false,
      error => TavrikError.from(error).key === 'NOT_FOUND',
    )
}
