import type { Face } from '#client/ui'
import type { PublicUser } from '#contract/accounts'
import { filePath } from '#contract/files'

/** Sharp on screens with two dots a pixel. */
const pictureSize = 64

type Named = Partial<Pick<PublicUser, 'id' | 'displayname' | 'initials' | 'imageLink' | 'isImagePreferred'>> &
  Pick<PublicUser, 'fullname' | 'username'>

export const faceOf = ({
  id,
  displayname,
  fullname,
  username,
  initials,
  imageLink,
  isImagePreferred,
}: Named): Face => ({
  userId: id,
  name: displayname || fullname || username,
  initials,
  src: imageLink && isImagePreferred ? `${filePath(imageLink)}/convert?w=${pictureSize}&h=${pictureSize}` : undefined,
})
