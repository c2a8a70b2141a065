import { defineBelongings } from '../belongings/define-belongings'

/** Where an imported list came from: a copy came from that list. */
export default defineBelongings({
  tables: ['listOrigins'],
  entry: 'none',
  list: { copied: 'stays', moved: 'follows', changedOrganization: 'follows', deleted: 'follows' },
  folder: 'none',
})
