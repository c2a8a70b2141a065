import type { PublicUser } from '#contract/accounts'
import { filePath } from '#contract/file-path'
import type { Face } from './people'

/** Sharp on screens with two dots a pixel. */
const pictureSize = 64

type PersonWithNames = Partial<Pick<PublicUser, 'id' | 'displayname' | 'initials' | 'imageLink' | 'isImagePreferred'>> &
  Pick<PublicUser, 'fullname' | 'username'>

/** A person, with the picture that they prefer to their initials. */
export const faceOf = ({
  id,
  displayname,
  fullname,
  username,
  initials,
  imageLink,
  isImagePreferred,
}: PersonWithNames): Face => ({
  userId: id,
  name: displayname || fullname || username,
  initials,
  src: imageLink && isImagePreferred ? `${filePath(imageLink)}/convert?w=${pictureSize}&h=${pictureSize}` : undefined,
})
