import { defineBelongings } from '../belongings/define-belongings'

/** What they are made from, which people copy. */
export default defineBelongings({
  tables: ['templates'],
  entry: 'none',
  list: { copied: 'stays', moved: 'follows', changedOrganization: 'follows', deleted: 'follows' },
  folder: { copied: 'stays', deleted: 'follows' },
})
