import { carryOut, type Needs, peek } from '#client/core'
import type { TavrikStore } from '#client/store'
import { type GuardedAction, neededRights } from '#contract/rights'

type ChangeContext = Parameters<TavrikStore['followChangeContext']>[0]

interface OpenView {
  listShortId: string
  viewShortId?: string
}

/** A change that was made in a list is undone before the user's eyes: in the same view of that list. */
export function makeChangeContext({
  TavrikUrlService: urls,
  Injector,
}: Needs<'TavrikUrlService' | 'Injector'>): ChangeContext {
  function getCurrent(): OpenView | null {
    const { name, params } = peek(urls.state$)
    return /^list(\.|$)/.test(name) ? { listShortId: params.listShortId, viewShortId: params.v ?? undefined } : null
  }
  return {
    getCurrent,
    mayTakeBack({ action, identifiers }) {
      const { listId } = (identifiers ?? {}) as { listId?: number }
      const makesEntries = neededRights[action as GuardedAction] === 'createListEntries'
      if (!makesEntries || listId === undefined) return true
      return Injector.get('UserAccessService').can('DEPRECATE_LIST_ENTRIES', { listId })
    },
    restore(context) {
      const place = context as OpenView | null
      // The list may be gone by now, and the shell says so.
      if (place && place.listShortId !== getCurrent()?.listShortId) carryOut(urls.goToViewState(place))
    },
  }
}
