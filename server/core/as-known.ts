import type { User } from '#contract/users'

/** No more of the person than everybody may know. */
export const asKnown = ({
  id,
  uuid,
  username,
  fullname,
  displayname,
  initials,
  imageLink,
  isImagePreferred,
  updated_at,
}: User): User => ({
  id,
  uuid,
  username,
  fullname,
  displayname,
  initials,
  imageLink,
  isImagePreferred,
  updated_at,
})
