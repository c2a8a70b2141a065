/** By these, programs outside find their way: who asks, what they may see, which types of field there are. */
import type { Accesses, OwnAccess } from '#contract/accesses'
import { requests, type } from '#contract/define'
import type { List } from '#contract/lists'
import type { ListTimes } from '#contract/synchronization'
import type { User } from '#contract/users'
import type { Elementcategory } from '#shared/elements/element-categories'

export const lookingAround = requests({
  'GET users/me': { answer: type<User>() },
  'GET users/me/accesses': { answer: type<OwnAccess[]>() },
  /** Those that somebody shared alone, without the workspace around them. */
  'GET users/me/lists-without-workspace-access': { answer: type<List[]>() },
  'GET lists/:listAllId/users': { answer: type<Accesses['users']>() },
  'GET lists/:listAllId/updated-at': { answer: type<ListTimes>() },
  'GET workspaces/:workspaceAllId/users': { answer: type<Accesses['users']>() },
  'GET elementcategories': { answer: type<readonly Elementcategory[]>() },
})

declare module '#contract/define' {
  interface Requests extends LookingAround {}
}
type LookingAround = typeof lookingAround
