import { defineFileHolders, holderParts } from '../files/holder'

export default defineFileHolders({
  table: 'users',
  /** Whoever knows the address may open a person's picture. */
  openReader:
    from =>
    ({ holderId, part }) =>
      part !== holderParts.own || holderId === from.caller.user?.id,
  records: {
    resources: ['CURRENT_USER'],
    /** With an account goes what lay with it alone, never what it has brought to others. */
    findNamed: ({ deprecated_at, imageLink }) =>
      deprecated_at ? undefined : { imageLink: imageLink ? [imageLink] : [] },
  },
})
