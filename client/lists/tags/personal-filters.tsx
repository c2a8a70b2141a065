/** In the headings of the user's own views: whose assignments, and which tag they show. */

import { component, type Observable, text } from '#client/core'
import { Avatar, Button, DialogToggle, faceOf, Icon, Loaded, load, Skeleton } from '#client/ui'
import type { PublicUser } from '#contract/accounts'
import { loadUserTags } from './load-user-tags'
import { tavrikAssignedToUserId$, tavrikUserTagsFilterByTagId$ } from './shared-filters'
import type { UserTagsService } from './user-tags-service'

/**
 * The button in the heading names whose assignments show, and opens the dialog that picks somebody
 * else.
 */
export const AssignedToMeFilter = component<{ users$: Observable<readonly PublicUser[]> }>(
  'tavrikAssignedToMeFilter',
  ({ users$ }, scope) => {
    const { currentUser$ } = scope.service('AuthenticationService')
    const { view$ } = scope.service('NavigationBarParameterService')
    // The view is read at the press, so the dialog gets the one that is current then. The users go
    // in as an observable, so the dialog can follow them.
    const opens = () =>
      scope
        .service('TavrikUiDialogService')
        .createDialog('UserAssignmentsFilterDialog', { view: view$.getValue(), suggestedUsers$: users$ } as never, {
          mode: 'dropdown',
        })
    return () => {
      const id = tavrikAssignedToUserId$.getValue()
      const current = currentUser$.getValue()
      // An absent id and the user's own id mean the same. For a user with id 7, both undefined and
      // 7 give true, and 12 gives false.
      const isMe = id === undefined || id === current?.id
      // Somebody else is looked up among the given users; until they are there, the button has
      // neither face nor name.
      const user = isMe ? current : users$.getValue()?.find(user => user.id === id)
      return (
        <DialogToggle opens={opens}>
          <Button kind="quiet">
            {user && <Avatar {...faceOf(user as PublicUser)} isDecoration />}
            {isMe ? text('ASSIGNMENTS.ME') : user?.fullname}
            <Icon name="chevron-down" />
          </Button>
        </DialogToggle>
      )
    }
  },
)

export const UserTagsFilter = component('tavrikUserTagsFilter', (_, scope) => {
  const service = load(scope, () => loadUserTags(scope))
  const opens = () =>
    scope.service('TavrikUiDialogService').createDialog('UserTagsFilterDialog', {}, { mode: 'dropdown' })
  function draw(tags: UserTagsService) {
    const { multiple } = tags.getSettings()
    const id = tavrikUserTagsFilterByTagId$.getValue()
    // With several tags the filter's id picks one. An absent id finds none, so the star gets no
    // colour and the text stands for any tag. The single tag doesn't depend on the filter.
    const shown = multiple ? tags.getTags().find(tag => tag.id === id) : tags.getSingleModeTag()
    const content = (
      <>
        <Icon name="star-filled" color={shown?.colorHex} />
        {shown?.name ?? text('USER_TAGS.ANY')}
      </>
    )
    // With a single tag there is nothing to choose, so the content stands without a button.
    if (!multiple) return <span class="ui-meta">{content}</span>
    return (
      <DialogToggle opens={opens}>
        <Button kind="quiet">
          {content}
          <Icon name="chevron-down" />
        </Button>
      </DialogToggle>
    )
  }
  // The rows of a list would reach out of the heading.
  const skeleton = <Skeleton width="72px" />
  return () => (
    <Loaded of={service} skeleton={skeleton}>
      {draw}
    </Loaded>
  )
})
