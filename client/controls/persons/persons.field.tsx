import { faceOf, People, Person } from '#client/ui'
import type { PublicUser } from '#contract/accounts'
import { type CellProps, defineFieldView, readValue } from '../field-view'
import { markFound } from '../text/marked-text'

const facesOf = ({ entry, element }: CellProps) =>
  ((readValue(entry, element, 'persons_sort') ?? []) as PublicUser[]).map(faceOf)

export default defineFieldView('Persons', {
  iconClassNames: 'ti ti-members-o',
  Cell(props) {
    const faces = facesOf(props)
    const [first] = faces
    return (
      first &&
      (faces.length === 1 ? <Person {...first}>{markFound(first.name, props)}</Person> : <People people={faces} />)
    )
  },
  Card: props => <People people={facesOf(props)} max={3} />,
  Line: props => <People people={facesOf(props)} max={2} />,
  dialog: 'persons',
  Row: () => import('./persons-row').then(file => file.PersonsElementControlRows),
  Input: () => import('./persons-input').then(file => file.PersonsFieldInput),
  Settings: () => import('./persons-settings').then(file => file.PersonsElementSettings),
})
