import { type Face, People, Person } from '#client/ui'
import type { PublicUser } from '#contract/accounts'
import { filePath } from '#contract/files'
import { type CellProps, defineFieldView, readValue } from '../field-view'

/** Sharp on screens with two dots a pixel. */
const pictureSize = 64

const faceOf = ({ displayname, fullname, username, imageLink, isImagePreferred }: PublicUser): Face => ({
  name: displayname || fullname || username,
  src: imageLink && isImagePreferred ? `${filePath(imageLink)}/convert?w=${pictureSize}&h=${pictureSize}` : undefined,
})
const facesOf = ({ entry, element }: CellProps): Face[] =>
  ((readValue(entry, element, 'persons_sort') ?? []) as PublicUser[]).map(faceOf)

export default defineFieldView('Persons', {
  iconClassNames: 'ti ti-members-o',
  Cell(props) {
    const faces = facesOf(props)
    const [first] = faces
    return first && (faces.length === 1 ? <Person {...first} /> : <People people={faces} />)
  },
  text: props =>
    facesOf(props)
      .map(({ name }) => name)
      .join(', '),
})
