import { defineBelongings } from '../belongings/define-belongings'
import { deleteFilesOfEntries } from './delete-with-entries'
import { copyFilesOfFolder } from './files-of-folders'
import { noteFilesGone } from './sweep'

export default defineBelongings({
  tables: ['files'],
  // Those of an entry stand in its values, and its copies get their own with these.
  entry: {
    moved: 'follows',
    copied: 'follows',
    repeated: 'stays',
    archived: 'follows',
    restored: 'follows',
    deleted({ database }, entries) {
      deleteFilesOfEntries(database, entries)
      return []
    },
  },
  list: {
    copied: 'follows',
    moved: 'follows',
    changedOrganization: 'follows',
    deleted: (database, id) => noteFilesGone(database, 'listId', id),
  },
  folder: { copied: copyFilesOfFolder, deleted: (database, id) => noteFilesGone(database, 'workspaceId', id) },
})
