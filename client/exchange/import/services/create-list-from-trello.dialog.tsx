import '../import.css'
import { groupBy, orderBy } from 'es-toolkit'
import { linkTo, peek, text } from '#client/core'
import { findLazyService } from '#client/shell'
import { DialogContent, defineDialog, Empty, Loaded, load } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { ChooseLists, type ListGroup, noneChosen } from './choose-lists'
import { getImporter } from './find-importer'
import { ImportHeader } from './import-header'
import type { ChoosableBoard, TrelloService } from './trello-service'

const reason = 'tavrik-create-list-from-trello-import-boards'

/** Boards without an organization come first. */
function groupBoards(boards: readonly ChoosableBoard[], toList: (board: ChoosableBoard) => ListGroup['lists'][number]) {
  const groups = Object.entries(groupBy(boards, ({ idOrganization }) => idOrganization ?? '')).map(([id, ofOne]) => ({
    id,
    name: ofOne[0]?.organization?.name ?? text('TRELLO_IMPORT.DEFAULT_ORGANIZATION'),
    lists: ofOne.map(toList),
  }))
  return orderBy(groups, [({ id }) => id === '', 'id'], ['desc', 'desc'])
}

/** Which of somebody's boards become lists. The server fetches them, and a toast counts on. */
export const CreateListFromTrelloDialog = defineDialog<{ workspace: Workspace }>(
  'CreateListFromTrelloDialog',
  { size: 'medium', isForm: true, isWizard: true, submitOnEnter: false },
  ({ workspace$ }, scope, $dialog) => {
    const { name: title } = getImporter(scope, 'TRELLO')
    const formats = scope.service('FormatService')
    const urls = scope.service('TavrikUrlService')
    const openTrello = findLazyService(scope, 'TrelloService') as () => Promise<TrelloService>
    const chosen$ = noneChosen()
    let boards: readonly ChoosableBoard[] = []
    const loaded = load(scope, async () => {
      boards = await (await openTrello()).getTrelloBoards().catch(error => {
        void $dialog.cancel()
        throw error
      })
      return boards
    })

    $dialog.setCloseHandler(async ({ isCancel, reasonToClose, resolve, reject }) => {
      if (isCancel || reasonToClose === $dialog.reasonsToClose.backButtonClicked) return reject()
      const chosen = boards.filter(({ id }) => peek(chosen$).has(id))
      if (reasonToClose !== reason || !chosen.length) return
      const trello = await openTrello()
      // A refusal was told by a toast. The wizard stays, for another attempt.
      const isAccepted = await trello.importTrello(peek(workspace$).id, chosen).then(
        () => true,
        () => false,
      )
      if (isAccepted) resolve(null)
    })

    const describe = ({ existingLists }: ChoosableBoard) =>
      existingLists.length > 0 &&
      existingLists.map((list, place) => (
        <span key={list.shortId}>
          {place > 0 && ', '}
          <a class="ui-link" {...linkTo(urls.getListHref({ listShortId: list.shortId, listName: list.name }))}>
            {text('TRELLO_IMPORT.IMPORTED_BEFORE', {
              name: list.name,
              when: formats.dateLocaleDurationHumanized(list.created_at, true),
            })}
          </a>
        </span>
      ))
    return () => (
      <>
        <ImportHeader title={title} count={chosen$.getValue().size} reason={reason} />
        <DialogContent>
          <Loaded
            of={loaded}
            empty={
              <Empty icon="brand-trello" title={text('TRELLO_IMPORT.EMPTY')} text={text('TRELLO_IMPORT.EMPTY_TEXT')} />
            }
          >
            {all => (
              <ChooseLists
                groups={groupBoards(all, board => ({ id: board.id, name: board.name, subTitle: describe(board) }))}
                chosen$={chosen$}
              />
            )}
          </Loaded>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CreateListFromTrelloDialog: typeof CreateListFromTrelloDialog
  }
}
