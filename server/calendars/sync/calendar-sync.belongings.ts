import { defineBelongings } from '../../belongings/define-belongings'

/** One calendar outside goes with one list. It looks for itself what has become of the entries. */
export default defineBelongings({
  tables: ['calendarSyncs', 'calendarSyncItems'],
  entry: {
    moved: 'stays',
    copied: 'stays',
    repeated: 'stays',
    archived: 'follows',
    restored: 'follows',
    deleted: 'follows',
  },
  list: { copied: 'stays', moved: 'follows', changedOrganization: 'follows', deleted: 'follows' },
  folder: 'none',
})
