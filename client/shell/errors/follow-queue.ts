import { type Observable, ObservableValue, type Scope } from '#client/core'
import type { QueuedAction } from '#contract/store'

/** What the page does by itself is nobody's work. */
export const isByPerson = ({ failSilently }: QueuedAction): boolean => !failSilently

/** The person's changes that the server does not have yet. */
export function followQueue(scope: Scope): Observable<readonly QueuedAction[]> {
  const { getQueue, onQueueChange } = scope.service('TavrikStore')
  const queue$ = ObservableValue<readonly QueuedAction[]>(getQueue().filter(isByPerson))
  scope.own(onQueueChange(queue => queue$.setValue(queue.filter(isByPerson))))
  return queue$
}
