import { type Observable, ObservableValue, type Scope } from '#client/core'
import { loadUserTags } from './load-user-tags'
import type { UserTagsService } from './user-tags-service'

/** Loaded with the first who asks. Never there in products without tags. */
export function openTags(scope: Scope): Observable<UserTagsService | undefined> {
  const tags$ = ObservableValue<UserTagsService | undefined>(undefined)
  if (scope.service('appConfig').get('supportsUserTags')) {
    loadUserTags(scope).then(
      tags => tags$.setValue(tags),
      // The loader has said so.
      () => {},
    )
  }
  return tags$.readOnly()
}
