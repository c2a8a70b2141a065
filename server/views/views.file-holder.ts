import type { Resources } from '#contract/define'
import { isSeenBy } from '#shared/views/order'
import { defineFileHolders, type FileHolder, findNamedIn, type ShownIn } from '../files/holder'
import { at, listViews, may, type Shelf, type ShelfResource, userViews, workspaceViews } from './shelves'

type ViewResource = Exclude<ShelfResource, 'LIST_FILTER'>

const ofShelf = <Name extends ViewResource>(
  table: string,
  shelf: Shelf<Name>,
  shownIn: (view: Resources[Name]) => ShownIn,
): FileHolder<Name> => ({
  table,
  openReader: from => {
    const find = from.database.prepare(`SELECT * FROM ${table} WHERE id = ?`)
    return ({ holderId }) => {
      const view = find.get(holderId) as { isPublic: number; userId: number | null; [owner: string]: unknown }
      const isSeen = isSeenBy({ isPublic: view.isPublic === 1, userId: view.userId }, from.caller.user)
      return isSeen && may(from, at(shelf, view[shelf.owner] as number), 'get')
    }
  },
  records: {
    resources: [shelf.resource],
    endsWhenDeprecated: true,
    findNamed: view =>
      findNamedIn(view as { settings?: object; description?: string }, { texts: ['settings', 'description'] }),
    shownIn,
  },
})

export default defineFileHolders(
  ...([
    ofShelf('listViews', listViews, ({ listId }) => ({ listId })),
    ofShelf('workspaceViews', workspaceViews, ({ workspaceId }) => ({ workspaceId })),
    ofShelf('userViews', userViews, () => ({})),
  ] as unknown as FileHolder[]),
)
