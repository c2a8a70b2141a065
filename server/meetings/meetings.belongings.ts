/*
 * A copied list or folder leaves its meetings behind, while a deleted one takes them along.
 */
import { defineBelongings } from '../belongings/define-belongings'

export default defineBelongings({
  tables: ['meetings'],
  entry: 'none',
  list: { copied: 'stays', moved: 'follows', changedOrganization: 'follows', deleted: 'follows' },
  folder: { copied: 'stays', deleted: 'follows' },
})
