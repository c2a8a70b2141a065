import { defineBelongings } from '../belongings/define-belongings'

/** They tell the outside of one list, which its copy does not. */
export default defineBelongings({
  tables: ['webhooks'],
  entry: 'none',
  list: { copied: 'stays', moved: 'follows', changedOrganization: 'follows', deleted: 'follows' },
  folder: 'none',
})
