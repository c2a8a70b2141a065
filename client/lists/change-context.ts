import { carryOut, type Needs, peek } from '#client/core'
import type { TavrikStore } from '#client/store'

type ChangeContext = Parameters<TavrikStore['followChangeContext']>[0]

interface OpenView {
  listShortId: string
  viewShortId?: string
}

/** A change that was made in a list is undone before the user's eyes: in the same view of that list. */
export function makeChangeContext({ TavrikUrlService: urls }: Needs<'TavrikUrlService'>): ChangeContext {
  function getCurrent(): OpenView | null {
    const { name, params } = peek(urls.state$)
    return /^list(\.|$)/.test(name) ? { listShortId: params.listShortId, viewShortId: params.v ?? undefined } : null
  }
  return {
    getCurrent,
    restore(context) {
      const place = context as OpenView | null
      // The list may be gone by now, and the shell says so.
      if (place && place.listShortId !== getCurrent()?.listShortId) carryOut(urls.goToViewState(place))
    },
  }
}
