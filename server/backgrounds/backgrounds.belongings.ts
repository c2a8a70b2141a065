import { defineBelongings } from '../belongings/define-belongings'

/** A copy has one that everybody has, or none: see `addCopy`. */
export default defineBelongings({
  tables: ['backgrounds'],
  entry: 'none',
  list: { copied: 'stays', moved: 'follows', changedOrganization: 'follows', deleted: 'follows' },
  folder: 'none',
})
