export { Chip, Dot, Picked } from './chip'
export { Count, Key } from './count'
export { Avatar, colorOfPerson, type Face, People, Person } from './people'
export { tip } from './tooltip'
