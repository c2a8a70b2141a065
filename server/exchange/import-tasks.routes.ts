/** Lists of tasks from other services. They are there when the request is answered, and filled behind that. */
import { chunk, groupBy, pick, sumBy } from 'es-toolkit'
import { exchangeLimits } from '#contract/list-exchange'
import type { Workspace } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { viewTypes } from '#shared/views/view-types'
import { findMadeLists } from '../lists/changing'
import { findRecords, getRecord } from '../lists/records'
import { findRight, listTarget, permits, type ReadContext } from '../rights/rights'
import { defineRoutes } from '../routes'
import { translatorFor } from '../texts'
import { readFailures } from './failures'
import { getFolder } from './folder'
import { type ListToImport, startImport } from './import-job'
import { readWunderlist } from './import-wunderlist'
import { openAsana } from './services/asana'
import type { ServiceContext } from './services/ask-service'
import { openMicrosoftToDo } from './services/microsoft-to-do'
import { openTrello } from './services/trello'

interface ChosenImport {
  id: string
  uuid: string
}
const asBoard = { resourceType: 'project', defaultViewModus: viewTypes.KANBAN } as const

/** The lists that were made of these boards before, as far as this person sees them. */
function findImportedBefore(from: ReadContext, service: string, originIds: readonly string[]) {
  const imported = from.database
    .prepare(
      'SELECT listId, originId FROM listOrigins WHERE service = ? AND originId IN (SELECT value FROM json_each(?))',
    )
    .all(service, JSON.stringify(originIds)) as { listId: number; originId: string }[]
  const seen = imported.filter(({ listId }) => permits(findRight(from, listTarget(listId)), 'getList'))
  const lists = seen.flatMap(({ listId, originId }) =>
    findRecords(from.database, 'lists', 'id = ? AND deprecated_at IS NULL AND isBuilding IS NULL', listId).map(
      list => ({
        originId,
        ...pick(list, ['shortId', 'name', 'created_at']),
      }),
    ),
  )
  return Object.fromEntries(
    Object.entries(groupBy(lists, ({ originId }) => originId)).map(([id, ofBoard]) => [
      id,
      ofBoard.map(({ originId: _, ...list }) => list),
    ]),
  )
}

/** Asked side by side. */
const askedAtOnce = 5

/** A wrong token or a folder that is gone is told before any list is made. */
async function readEach<Each, Read>(all: readonly Each[], read: (each: Each) => Promise<Read>): Promise<Read[]> {
  const found: Read[] = []
  for (const some of chunk(all, askedAtOnce)) found.push(...(await Promise.all(some.map(read))))
  return found
}

/** The workspace may not be there yet. */
type NewList = (workspaceId: number) => ListToImport
const toImport =
  (list: Omit<ListToImport, 'workspaceId'>): NewList =>
  workspaceId => ({ ...list, workspaceId })

async function importInto(
  call: Parameters<typeof getFolder>[0] & Parameters<typeof startImport>[0],
  newLists: readonly NewList[],
) {
  const workspaceId = await getFolder(call)
  const lists = newLists.map(toList => toList(workspaceId))
  return (await startImport(call, () => ({ made: undefined, lists }))).lists
}

function findFolders(
  asking: ServiceContext,
  token: string,
  folders: readonly ChosenImport[],
  includeCompletedTasks?: boolean,
) {
  const mstodo = openMicrosoftToDo(asking, token)
  return readEach(folders, async ({ id, uuid }) => {
    const { displayName: name } = await mstodo.readFolder(id)
    const read: ListToImport['read'] = signal =>
      openMicrosoftToDo({ ...asking, signal }, token).readTasks(id, { includeCompletedTasks })
    return toImport({ uuid, name, resourceType: 'taskList', service: 'mstodo', originId: id, read })
  })
}

const fromWunderlist = ({ uuid, name, tasks }: ReturnType<typeof readWunderlist>[number], place: number) =>
  toImport({
    uuid,
    name,
    resourceType: 'taskList',
    service: 'wunderlist',
    originId: String(place),
    read: () => ({ tasks }),
  })

export default defineRoutes({
  'GET imports/failures': ({ runtime, user }) => readFailures(runtime, user.id),

  async 'GET imports/trello/data'({ runtime, database, caller, user, query }) {
    const boards = await openTrello({ runtime, user }, query.trelloToken).readBoards()
    const ids = boards.map(({ id }) => id)
    return { boards, existingListsByBoardId: findImportedBefore({ database, caller }, 'trello', ids) }
  },
  async 'POST workspaces/:workspaceAllId/lists/import/trello'(call) {
    const { runtime, user, body } = call
    const { readBoard } = openTrello({ runtime, user }, body.trelloToken)
    const boards = await readEach(body.trelloBoards as ChosenImport[], async ({ id, uuid }) => {
      const board = await readBoard(id)
      const read: ListToImport['read'] = signal =>
        openTrello({ runtime, user, signal }, body.trelloToken).readTasks(id, board)
      return toImport({ ...asBoard, uuid, name: board.name, service: 'trello', originId: id, read })
    })
    return { lists: await importInto(call, boards) }
  },
  async 'POST workspaces/:workspaceAllId/lists/import/asana'(call) {
    const { runtime, user, body } = call
    const { readProject } = openAsana({ runtime, user }, body.asanaToken)
    const projects = await readEach(body.asanaProjects as { gid: string; uuid: string }[], async ({ gid, uuid }) => {
      const { name } = await readProject(gid)
      const read: ListToImport['read'] = signal => openAsana({ runtime, user, signal }, body.asanaToken).readTasks(gid)
      return toImport({ ...asBoard, uuid, name, service: 'asana', originId: gid, read })
    })
    return { lists: await importInto(call, projects) }
  },

  'GET imports/mstodo/data': ({ runtime, user, query }) =>
    openMicrosoftToDo({ runtime, user }, query.token).readGroups(),
  async 'POST workspaces/:workspaceAllId/lists/import/mstodo'(call) {
    const { body } = call
    const folders = await findFolders(call, body.token, body.folders as ChosenImport[], body.includeCompletedTasks)
    return importInto(call, folders)
  },
  async 'POST workspaces/import/mstodo'(call) {
    const { body } = call
    const wanted = body.groups as { name: string; uuid: string; folders: ChosenImport[] }[]
    if (sumBy(wanted, ({ folders }) => folders.length) > exchangeLimits.lists)
      throw new TavrikError(
        'BAD_REQUEST',
        'Too many folders',
        translatorFor(call.user)('EXCHANGE.TOO_MANY_TASKS', exchangeLimits),
      )
    const groups = await readEach(wanted, async ({ name, uuid, folders }) => ({
      name,
      uuid,
      lists: await findFolders(call, body.token, folders, body.includeCompletedTasks),
    }))
    const { made } = await startImport(call, act =>
      inNewFolders(call, groups, ({ name, uuid }) => act('CREATE_WORKSPACE', {}, { name, uuid })),
    )
    return made
  },

  async 'POST workspaces/:workspaceAllId/lists/import/wunderlist'(call) {
    return { lists: await importInto(call, readWunderlist(call.body.wunderlistData, call.user).map(fromWunderlist)) }
  },
  async 'POST workspaces/import/wunderlist'(call) {
    const byFolder = groupBy(readWunderlist(call.body.wunderlistData, call.user), ({ folder }) => `/${folder.path}`)
    const groups = Object.values(byFolder).map(given => ({
      name: given[0]?.folder.name as string,
      lists: given.map(fromWunderlist),
    }))
    const { lists, made } = await startImport(call, act =>
      inNewFolders(call, groups, ({ name }) => act('CREATE_WORKSPACE', {}, { name })),
    )
    return { workspaces: made, lists }
  },
})

/**
 * A workspace for each group. One whose lists all fail goes with them. Where an earlier attempt has made some of the
 * lists, the others join these.
 */
function inNewFolders<Group extends { lists: readonly NewList[] }>(
  from: ReadContext,
  groups: readonly Group[],
  makeFolder: (group: Group) => Workspace,
): { lists: ListToImport[]; made: Workspace[] } {
  const made = groups.map(group => {
    const [present] = findMadeLists(
      from,
      group.lists.map(toList => toList(0)),
    )
    return present ? getRecord(from.database, 'workspaces', present.workspaceId) : makeFolder(group)
  })
  const lists = groups.flatMap((group, place) => {
    const { id, created_by } = made[place] as Workspace
    // Somebody may have moved a list of the earlier attempt to a colleague, whose workspace stays.
    const hasNewFolder = created_by === from.caller.user?.id
    return group.lists.map(toList => ({ ...toList(id), hasNewFolder }))
  })
  return { lists, made }
}
