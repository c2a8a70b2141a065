import { defineFileHolders, findNamedIn } from '../files/holder'

/** Their pictures are open to everybody: guests see them too. */
export default defineFileHolders({
  table: 'organizations',
  openReader: () => () => true,
  records: {
    resources: ['ORGANIZATION'],
    findNamed: organization => findNamedIn(organization, { ids: ['imageId', 'coverImageId'] }),
  },
})
