import { defineBelongings } from '../belongings/define-belongings'

/** Entries themselves, and what is noted of them, are written by the rules for entries, and copied by `cloneEntries`. */
export default defineBelongings({
  tables: ['entries', 'entryReferences', 'outdatedReferences', 'deletedEntries'],
  entry: {
    moved: 'follows',
    copied: 'follows',
    repeated: 'follows',
    archived: 'follows',
    restored: 'follows',
    deleted: 'follows',
  },
  list: { copied: 'follows', moved: 'follows', changedOrganization: 'follows', deleted: 'follows' },
  folder: 'none',
})
