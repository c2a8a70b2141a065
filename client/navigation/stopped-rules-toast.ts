import { type Scope, text } from '#client/core'

/** In milliseconds: so long the news of the automations may be on its way. */
const maxNavigationMs = 30_000

/**
 * Before lists go to another organization. An automation that works on lists of both is switched off by that: whoever
 * moves them hears of it, since nothing else would tell why tasks are no longer sorted or archived.
 */
export async function showStoppedRulesToast(scope: Scope): Promise<void> {
  const store = scope.service('TavrikStore')
  const toasts = scope.service('ToastService')
  // A move waits for no connection: then nobody is told.
  const rules = await store
    .automations()
    .load()
    .catch(() => [])
  const active = new Set(rules.flatMap(({ uuid, active }) => (active ? uuid : [])))
  const stop = store.automations().subscribe(({ changed = [] }) => {
    const stopped = changed.filter(rule => !rule.active && !rule.deprecated_at && active.delete(rule.uuid))
    for (const { name } of stopped)
      toasts.create({
        type: 'warning',
        title: text('NAVIGATION.RULE_STOPPED', { name }),
        message: text('NAVIGATION.RULE_STOPPED_TEXT'),
        showOkayButton: true,
      })
  })
  scope.own(stop)
  scope.after(maxNavigationMs, stop)
}
