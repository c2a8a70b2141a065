import { sortBy, unionBy } from 'es-toolkit'
import { peek, type Scope } from '#client/core'
import { type Load, load } from '#client/ui'
import type { Automation } from '#contract/automations'

/** The automations that pass a test, as they are now. */
export function followAutomations(
  scope: Scope,
  isWanted: (automation: Automation) => boolean,
): Load<readonly Automation[]> {
  const store = scope.service('TavrikStore')
  const arrange = (known: readonly Automation[]) => sortBy(known.filter(isWanted), ['created_at', 'uuid'])
  const automations = load(scope, async () => arrange(await store.automations().load()))
  scope.own(
    store.automations().subscribe(({ added = [], changed = [], removed = [], reloadNeeded }) => {
      const state = peek(automations.state$)
      // What is on its way may be older than the change.
      if (reloadNeeded || state.at !== 'loaded') return automations.reload()
      const gone = new Set(removed.map(({ uuid }) => uuid))
      const present = unionBy([...changed, ...added], state.value, ({ uuid }) => uuid)
      return automations.setValue(arrange(present.filter(({ uuid }) => !gone.has(uuid))))
    }),
  )
  return automations
}
