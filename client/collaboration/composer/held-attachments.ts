/**
 * Files of a message that is not sent yet, by chat: unlike its text they can't be stored, so they wait here while no
 * composer shows them. A recording that its composer has left behind arrives here, too.
 */
import { once, uniqBy } from 'es-toolkit'
import { peek, type Scope } from '#client/core'
import { enrichmentTypes } from '#shared/constants/data-model/activities'
import type { ComposerState, PendingEnrichment } from './composer-state'

const held = new Map<string, readonly PendingEnrichment[]>()
const onShow = new Map<string, ComposerState>()

/** They go with the page, also while another place is open. */
const askBeforeTheyGo = once((scope: Scope) => {
  const { isAuthenticated } = scope.service('AuthenticationService')
  const events = scope.service('TavrikGlobalEventService')
  events.confirmUnsavedChangesBeforeUnload(() => held.size > 0 && isAuthenticated())
})

const addTo = ({ enrichments$ }: ComposerState, added: readonly PendingEnrichment[]) =>
  enrichments$.setValue(uniqBy([...peek(enrichments$), ...added], ({ uuid }) => uuid))

/** It is about a passage of a document, which is part of it. Given up, it takes all along. */
const isRemark = ({ enrichments$ }: ComposerState) =>
  peek(enrichments$).some(({ type }) => type === enrichmentTypes.DOCUMENT_COMMENT)

export function holdAttachments(scope: Scope, state: ComposerState, draftKey: string) {
  const users = scope.service('AuthenticationService')
  const userId = users.getCurrentUserId()
  askBeforeTheyGo(scope)
  if (!isRemark(state)) {
    addTo(state, held.get(draftKey) ?? [])
    // Also where the state kept them itself: once they are sent, they must not come back.
    held.delete(draftKey)
    onShow.set(draftKey, state)
  }
  scope.own(() => {
    if (onShow.get(draftKey) === state) onShow.delete(draftKey)
    const left = peek(state.enrichments$)
    if (left.length && !isRemark(state)) held.set(draftKey, left)
  })
  return {
    /** Whoever opens another task while they speak finds the recording where they began it. */
    keepsRecording: () => !isRemark(state) && users.getCurrentUserId() === userId,
    add(...added: readonly PendingEnrichment[]): void {
      const shown = scope.isEnded ? onShow.get(draftKey) : state
      if (shown) addTo(shown, added)
      else if (users.getCurrentUserId() === userId) held.set(draftKey, [...(held.get(draftKey) ?? []), ...added])
    },
  }
}
