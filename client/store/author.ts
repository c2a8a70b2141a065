/**
 * Whose changes this page makes. Windows share their user: when somebody else signs in elsewhere, what is still typed here
 * stays the change of the one before.
 */
import type { StoreEvent, StoreRequest } from '#contract/store'
import type { User } from '#contract/users'

/** With these the page takes on another user by itself. */
const signIns = ['login', 'loginViaToken', 'loginWithTokenExchangeCode']
const signOuts = ['logout', 'internalLogout']

export function makeAuthor() {
  let uuid: string | undefined
  let hasSignedOut = false
  return {
    getUuid: () => uuid,
    /** What is changed since, as by a form that goes, is neither theirs nor a guest's. */
    hasSignedOut: () => hasSignedOut,
    /** What is written into a document is a change that the store makes of it. */
    sign: (request: StoreRequest): StoreRequest =>
      request.type === 'commandRequest' && request.function === 'updateDocument'
        ? { ...request, params: { ...request.params, userUuid: uuid } }
        : request,
    /** Of the first user that it hears of: before, the page belonged to nobody. */
    hear(event: StoreEvent): void {
      if (event.name === 'resourceChanged' && event.resource === 'CURRENT_USER')
        uuid ??= (event.changes.changed as User | null | undefined)?.uuid
    },
    noteAnswer(request: StoreRequest, answer: unknown): void {
      if (request.type !== 'commandRequest') return
      if (signIns.includes(request.function)) uuid = (answer as User).uuid
      if (request.function === 'loginLocally') uuid = (request.params as { user: User }).user.uuid
      if (signOuts.includes(request.function)) uuid = undefined
      if (uuid) hasSignedOut = false
      else hasSignedOut ||= signOuts.includes(request.function)
    },
  }
}
