import { Chip, Dot, Picked } from './chip'
import { Count, Key } from './count'
import { Avatar, People, Person } from './people'

export const title = 'Chips, counts and people'

const colors =
  'sky ocean blue navy violet plum purple magenta pink red wine orange yellow lime green mint teal grey'.split(' ')
const people = ['Mara Lindqvist', 'Jonas Weber', 'Elif Demir', 'Noah Brandt', 'Léa Fournier'].map(name => ({ name }))

export const states = {
  Chips: () => (
    <div class="ui-chips">
      {colors.map(color => (
        <Chip key={color} color={color}>
          {color}
        </Chip>
      ))}
      <Chip color="red" icon="flag">
        With an icon
      </Chip>
    </div>
  ),
  Counts: () => (
    <div class="ui-line">
      <span>
        Comments <Count value={3} />
      </span>
      <Count value={4} isNew />
      <Dot color="green" />
      <Key>⌘K</Key>
    </div>
  ),
  People: () => (
    <div class="ui-line">
      <Avatar name="Mara Lindqvist" />
      <Avatar name="Jonas Weber" size="m" />
      <Avatar name="Designers" icon="users" size="l" />
      <People people={people} size="m" />
      <Person name="Priya Nair" />
      <Picked name="Léa Fournier" onRemove={() => {}}>
        <Avatar name="Léa Fournier" isDecoration />
      </Picked>
    </div>
  ),
}
