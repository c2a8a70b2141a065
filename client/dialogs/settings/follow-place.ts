import { type Observable, peek, type Scope } from '#client/core'
import type { DialogHandle } from '#client/ui'

/** In milliseconds. What is moved is missing for a moment. */
const graceMs = 300

/**
 * A list or workspace as it is by now. Once it is archived, or no longer shared with this user, its dialog goes with it,
 * and shows it as it was last until then.
 */
export function followPlace<Place extends object>(
  scope: Scope,
  $dialog: Pick<DialogHandle<never>, 'cancel'>,
  find: () => Place | undefined,
  given: Place | undefined,
): Observable<Place> {
  const found$ = scope.ComputedObservableValue(find)
  let last = peek(found$) ?? given
  async function leaveWhenGone(): Promise<void> {
    if (peek(found$)) return
    // It may have moved into a new folder that is still on its way.
    await Promise.allSettled([scope.service('TavrikStore').syncAllUserResources()])
    if (!scope.isEnded && !peek(found$)) void $dialog.cancel()
  }
  scope.own(found$.stream(place => place || scope.after(graceMs, leaveWhenGone)))
  return scope.ComputedObservableValue(() => {
    last = found$.getValue() ?? last
    return last as Place
  })
}
