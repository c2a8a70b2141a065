/**
 * Imports that go on behind their answer. Their lists are there at once, marked as being built; each is filled in steps,
 * and others are answered in between. One that fails, or that a restart cuts short, leaves nothing.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { exchangeLimits } from '#contract/list-exchange'
import type { List } from '#contract/lists'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { makePeopleFinder } from '#shared/exchange/people'
import { readPersons } from '../accesses/persons'
import type { ResourceChange } from '../action'
import { addList } from '../lists/add-list'
import { changeList, findMadeLists } from '../lists/changing'
import { findRecords } from '../lists/records'
import { log } from '../log'
import { findUserIds, listTarget } from '../rights/rights'
import type { RouteCall } from '../routes'
import type { Act, ActAlone, Caller, Runtime } from '../runtime'
import { defineService } from '../service'
import { translatorFor } from '../texts'
import { addEntries, removeUnfinished } from './build-list'
import { noteFailure } from './failures'
import { addFieldsFor, countTasks, type ImportedTask, type ImportedTasks, makeEntryWriter } from './imported-tasks'

export interface ListToImport extends Pick<List, 'uuid' | 'name' | 'workspaceId' | 'defaultViewModus'> {
  resourceType: 'taskList' | 'project'
  /** Where it comes from: the name of the service, and what it is called there. */
  service: string
  originId: string
  /** The workspace was made for this import, and goes with it. */
  hasNewFolder?: boolean
  read(signal: AbortSignal): Promise<ImportedTasks> | ImportedTasks
}

const subtasksAtOnce = 200
/** In milliseconds. A request that came meanwhile needs a few turns until it is answered. */
const pause = 4

const jobs = defineService(runtime => {
  const stop = new AbortController()
  const underWay = new Set<Promise<void>>()
  runtime.own(() => {
    stop.abort()
    return Promise.all(underWay)
  })
  return {
    run(work: (signal: AbortSignal) => Promise<void>): void {
      const done = work(stop.signal).finally(() => underWay.delete(done))
      underWay.add(done)
    },
  }
})

async function fill(
  runtime: Runtime,
  caller: Caller & { user: User },
  list: List,
  imported: ImportedTasks,
  signal: AbortSignal,
) {
  const { database } = runtime
  const act = runtime.actAs(caller)
  const write = runtime.writeAs(caller)
  const { tasks } = imported
  if (countTasks(tasks) > exchangeLimits.rows)
    throw new TavrikError(
      'BAD_REQUEST',
      'Too many tasks',
      translatorFor(caller.user)('EXCHANGE.TOO_MANY_TASKS', exchangeLimits),
    )
  const elements = await write(step => addFieldsFor({ database, caller, ...step }, list, caller.user, imported))
  const people = makePeopleFinder(readPersons(database, findUserIds(database, listTarget(list.id))))
  const { toEntry, flatten, subtasksElementUuid: listElementUuid } = makeEntryWriter(list, elements, people)

  const entries = tasks.map(toEntry)
  await addEntries({ act }, list, entries.length, place => {
    signal.throwIfAborted()
    return entries[place] as (typeof entries)[number]
  })
  const parents = tasks.flatMap((task, place) =>
    task.subtasks?.length ? { uuid: entries[place]?.uuid as string, task } : [],
  )
  for (const some of inPortions(parents)) {
    signal.throwIfAborted()
    const makeSubtasks = (act: Act | ActAlone) =>
      some.map(({ uuid, task }) =>
        act('CREATE_SUBENTRIES_BULK', { listId: list.id, uuid }, { listElementUuid, subentryWrappers: flatten(task) }),
      )
    // Alone, those of one task are made in steps, however many they are.
    if (some.length === 1) await Promise.all(makeSubtasks(act))
    else await write(({ act }) => ({ result: void makeSubtasks(act) }))
    await wait(pause)
  }
}

/** So many parents at once as have a bearable number of subtasks together. */
function inPortions<T extends { task: ImportedTask }>(parents: readonly T[]): T[][] {
  const portions: T[][] = []
  let room = 0
  for (const parent of parents) {
    const size = countTasks(parent.task.subtasks ?? [])
    if (size > room) {
      portions.push([])
      room = subtasksAtOnce
    }
    portions.at(-1)?.push(parent)
    room -= size
  }
  return portions
}

/**
 * Resolves when the lists are there. `findLists` makes their workspaces as a part of the same write. What an earlier
 * attempt has begun goes on, and is not begun again.
 */
export async function startImport<Made = undefined>(
  {
    runtime,
    database,
    caller,
    write,
    user,
  }: Pick<RouteCall, 'runtime' | 'database' | 'caller' | 'write'> & { user: User },
  findLists: (act: Act) => { lists: readonly ListToImport[]; made: Made },
): Promise<{ lists: List[]; made: Made }> {
  const begun = await write(step => {
    const { lists: wanted, made } = findLists(step.act)
    const known = findMadeLists({ database, caller }, wanted)
    const lists = wanted.filter(({ uuid }) => !known.some(list => list.uuid === uuid))
    const unfinished = findRecords(database, 'lists', 'isBuilding = 1 AND created_by = ?', user.id).length
    if (unfinished + lists.length > exchangeLimits.lists)
      throw new TavrikError(
        'API_LIMIT_EXCEEDED',
        'Too many imports at once',
        translatorFor(user)('EXCHANGE.TOO_MANY_TASKS', exchangeLimits),
      )
    const changes: ResourceChange[] = []
    const started = lists.map(wanted => {
      const { service, originId, hasNewFolder, read: _, ...values } = wanted
      const added = addList({ database, caller, now: step.now }, user.id, {
        ...values,
        visibility: 1,
        isBuilding: true,
      })
      changes.push(...added.changes)
      database
        .prepare('INSERT INTO listOrigins VALUES (?, ?, ?, ?)')
        .run(added.result.id, service, originId, Number(hasNewFolder ?? false))
      return { wanted, list: added.result }
    })
    return { result: { started, known, made }, changes }
  })

  jobs(runtime).run(async signal => {
    for (const { wanted, list } of begun.started) {
      // The next start removes those that a stop has cut short.
      if (signal.aborted) return
      try {
        await fill(runtime, { ...caller, user }, list, await wanted.read(signal), signal)
        await runtime.writeAs(caller)(({ now }) => changeList({ database, caller, now }, list.id, { isBuilding: null }))
      } catch (error) {
        if (signal.aborted) return
        log(`An import from ${wanted.service}`, error)
        noteFailure(runtime, list, error)
        await removeUnfinished(runtime, list).catch(reason => log('An unfinished import could not be removed', reason))
      }
    }
  })
  return { lists: [...begun.known, ...begun.started.map(({ list }) => list)], made: begun.made }
}
