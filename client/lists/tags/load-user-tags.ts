import type { Scope } from '#client/core'
import type { UserTagsService } from './user-tags-service'

/** Few people use tags, so their service comes with the first screen that shows them. */
export async function loadUserTags(scope: Scope): Promise<UserTagsService> {
  const { TavrikUserTagsService } = await scope
    .service('tavrikLazyLoad')
    .load('tavrik.addons.user', ['TavrikUserTagsService'])
  return TavrikUserTagsService
}
