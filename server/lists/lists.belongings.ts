import { defineBelongings } from '../belongings/define-belongings'

/** Fields are copied by `cloneElements`. Into which fields values went when entries moved is for each list anew. */
export default defineBelongings({
  tables: ['lists', 'workspaces', 'elements', 'listMappings'],
  entry: 'none',
  list: { copied: 'follows', moved: 'follows', changedOrganization: 'follows', deleted: 'follows' },
  folder: { copied: 'follows', deleted: 'follows' },
})
