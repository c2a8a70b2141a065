import { defineBelongings } from '../belongings/define-belongings'

/** Whoever makes a copy has it for themselves. `dropAccesses` tells people of what is deleted. */
export default defineBelongings({
  tables: ['accesses'],
  entry: 'none',
  list: { copied: 'stays', moved: 'follows', changedOrganization: 'follows', deleted: 'follows' },
  folder: { copied: 'stays', deleted: 'follows' },
})
