import { type Observable, ObservableValue, type Scope } from '#client/core'
import type { UserTagsService } from './user-tags-service'

/** Loaded with the first who asks. Never there in products without tags. */
export function openTags(scope: Scope): Observable<UserTagsService | undefined> {
  const tags$ = ObservableValue<UserTagsService | undefined>(undefined)
  if (scope.service('appConfig').get('supportsUserTags')) {
    scope
      .service('tavrikLazyLoad')
      .load('tavrik.addons.user', ['TavrikUserTagsService'])
      .then(
        ({ TavrikUserTagsService }) => tags$.setValue(TavrikUserTagsService),
        // The loader has said so.
        () => {},
      )
  }
  return tags$.readOnly()
}
