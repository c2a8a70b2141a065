/**
 * One person at a browser of their own, who works in the store as its screens do. Whatever they were told is kept is
 * noted.
 */
import { delay } from 'es-toolkit'
import type { Browser, Page } from 'playwright'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { QueuedAction } from '#contract/store'
import type { ThreadKind } from '#sdk/connect'
import { TavrikError } from '#shared/errors/errors'
import type { ChaosPlatform } from './platform'

declare global {
  /** Hears of the page's queue whenever that changes. */
  var noteQueue: (queue: NotedAction[]) => void
  /** Settles when that has been heard. */
  var noteQueueNow: () => Promise<void>
}
export type NotedAction = Pick<QueuedAction, 'uuid' | 'joined' | 'action' | 'identifiers' | 'payload'>

/** What somebody does, with the numbers that decide on what and where. */
export interface Deed {
  kind:
    | 'write'
    | 'count'
    | 'check'
    | 'add'
    | 'move'
    | 'archive'
    | 'restore'
    | 'undo'
    | 'redo'
    | 'undoByNotice'
    | 'undoInHistory'
    | 'decide'
    | 'paste'
    | 'countMany'
    | 'archiveMany'
    | 'restoreAll'
    | 'nest'
  /** From 0 up to 1: which entry, and before which other. */
  which: number
  where: number
  value: number
  uuid: string
}

/** These take changes out of the queue on purpose. */
export const takesBack = (kind: Deed['kind']) => ['undo', 'redo', 'undoByNotice', 'decide'].includes(kind)

/** Undoing and moving write nothing into a field. */
const valueWrittenBy = ({ kind, value }: Deed) =>
  ({
    write: `Title ${value}`,
    count: value,
    check: value % 2 === 0,
    add: `New ${value}`,
    paste: value,
    countMany: value,
  })[kind as string] ?? null

export async function openPerson(
  browser: Browser,
  platform: Pick<ChaosPlatform, 'url' | 'listId' | 'fields' | 'elements'>,
  { name, token }: ChaosPlatform['accounts'][number],
  place: ThreadKind,
) {
  const { url, listId, fields, elements } = platform
  // Nothing is opened without a connection here, and storing the whole app for that takes longer than all the rest.
  const context = await browser.newContext({ locale: 'en', serviceWorkers: 'block' })
  // The run itself says when it has waited long enough.
  context.setDefaultTimeout(0)
  await context.addInitScript(chosen => localStorage.setItem('tavrik-sdk-thread', chosen), place)
  /** Every change that must reach the server. */
  const kept = new Set<string>()
  const joined = new Set<string>()
  /** What each change was to write. */
  const noted = new Map<string, NotedAction>()
  /** What was written by deeds during which the page went: it may have had no time to tell. */
  const untold: unknown[] = []
  let doing: Deed | undefined
  let queue: string[] = []
  let isTakingBack = false
  await context.exposeFunction('noteQueue', (actions: NotedAction[]) => {
    const now = actions.map(({ uuid }) => uuid)
    if (isTakingBack) for (const uuid of queue) if (!now.includes(uuid)) kept.delete(uuid)
    for (const action of actions) {
      kept.add(action.uuid)
      noted.set(action.uuid, action)
      for (const uuid of action.joined ?? []) joined.add(uuid)
    }
    queue = now
  })

  let page: Page
  async function open(path: string): Promise<void> {
    page = await context.newPage()
    await page.goto(url + path)
    await page.waitForFunction(() => globalThis.tavrik)
    await page.evaluate(async listId => {
      const note = (queue: readonly QueuedAction[]) =>
        noteQueue(
          // What the page saves by itself, such as formats, may be dropped without a word.
          // Nor what is still to come together with others.
          queue.flatMap(({ uuid, joined, action, identifiers, payload, failSilently, transactionId, committed }) =>
            failSilently || (transactionId && !committed) ? [] : { uuid, joined, action, identifiers, payload },
          ),
        )
      tavrik.onQueueChange(note)
      globalThis.noteQueueNow = async () => note(tavrik.getQueue())
      await noteQueueNow()
      const load = async () => {
        // A page fetches the code for lists on the device soon after its start: without a connection it is there.
        await tavrik.prepareForChanges()
        await tavrik.elements({ listId }).load()
        await tavrik.entries({ listId }).load({ allowDeprecated: true, limit: 1000 })
      }
      // A request and an answer may still be waiting to get lost.
      await load().catch(load).catch(load)
    }, listId)
  }
  await context.addCookies([{ name: 'access_token', value: token, url }])
  await open('/')

  return {
    name,
    token,
    kept: () => [...kept].filter(uuid => !joined.has(uuid)),
    noted: noted as ReadonlyMap<string, NotedAction>,
    untold: untold as readonly unknown[],
    /** Sooner than the store would by itself. */
    async keepList({ shouldWait }: { shouldWait: boolean }): Promise<void> {
      await page.evaluate(listId => tavrik.activateListSyncForList({ listId }), listId)
      while (shouldWait && !(await page.evaluate(listId => tavrik.isListAvailableOffline({ listId }), listId)))
        await delay(10)
    },
    /** Says on which entry, and why the store refused it. */
    async act(deed: Deed): Promise<string> {
      isTakingBack = takesBack(deed.kind)
      doing = deed
      try {
        return await page.evaluate(actInPage, { deed, written: valueWrittenBy(deed), listId, fields, elements })
      } finally {
        isTakingBack = false
      }
    },
    /** The browser is gone from one moment to the next, and is opened again. */
    async crash(): Promise<void> {
      if (doing) untold.push(...[valueWrittenBy(doing) ?? []].flat())
      await page.close()
      await open('/')
    },
    /**
     * Sends what still waits, and tries again what was refused. Says what is left. Where two have put entries below each
     * other, the later move is dropped.
     */
    async send() {
      const { left, dropped } = await page.evaluate(async circle => {
        await tavrik.checkConnection()
        const dropped: string[] = []
        for (const { uuid, error } of tavrik.getQueue()) {
          if (error?.code === circle) {
            await tavrik.dropAction({ uuid })
            dropped.push(uuid)
          } else if (error) await tavrik.retryAction({ uuid })
        }
        const left = tavrik
          .getQueue()
          .map(({ action, identifiers, payload, error }) => ({ action, identifiers, payload, error }))
        return { left, dropped }
      }, new TavrikError('DEPENDENCIES_CYCLE').toRecord().code)
      for (const uuid of dropped) kept.delete(uuid)
      return left
    },
    /** Their own copy, and when it was begun. Without one the server would answer, and be compared with itself. */
    see: (): Promise<{ entries: ListEntry[]; since: string }> =>
      page.evaluate(async listId => {
        const copy = await tavrik.getListSynchronization({ listId })
        if (!copy?.wasSynchronizedAtLeastOnce) throw new Error('There is no copy of the list')
        return {
          entries: await tavrik.entries({ listId }).load({ allowDeprecated: true, limit: 1000 }),
          since: copy.created_at as string,
        }
      }, listId),
    close: () => context.close(),
  }
}
export type SimulatedPerson = Awaited<ReturnType<typeof openPerson>>

/** Runs in the page. */
async function actInPage({
  deed,
  written,
  listId,
  fields,
  elements,
}: {
  deed: Deed
  written: unknown
  listId: number
  fields: ChaosPlatform['fields']
  elements: ChaosPlatform['elements']
}): Promise<string> {
  const { kind, which, where, uuid } = deed
  // What stands on the screen is there without a connection, too.
  const all = await tavrik.entries({ listId }).load({ allowDeprecated: true, limit: 1000, loadFromCache: true })
  const pick = (from: typeof all, place: number) => from[Math.floor(place * from.length)]?.uuid as string
  const present = all.filter(entry => !entry.deprecated_at)
  const chosen = pick(kind === 'restore' ? all : present, which)
  const entry = tavrik.entry({ listId, uuid: chosen })
  const anchor = pick(present, where)
  const one = (key: string, value: unknown) => ({ [key]: value }) as EntryValues
  const list = tavrik.entries({ listId })
  const everySecond = present.filter((_, index) => index % 2 === deed.value % 2)
  const isOfAll = which < 0.3
  const listEntryUuids = isOfAll ? [] : everySecond.map(({ uuid }) => uuid)
  const deeds: { [Kind in Deed['kind']]: () => unknown } = {
    write: () => tavrik.dispatch(entry.update(one(fields.text, written))),
    count: () => tavrik.dispatch(entry.update(one(fields.number, written))),
    check: () => tavrik.dispatch(entry.update(one(fields.checked, written))),
    add: () => tavrik.dispatch(tavrik.entry({ listId, uuid }).create(one(fields.text, written))),
    move: () => tavrik.dispatch(entry.reorder({ beforeAnchorUuid: where < 0.2 ? null : anchor })),
    archive: () => tavrik.dispatch(entry.deprecate()),
    restore: () => tavrik.dispatch(entry.restore()),
    paste: () =>
      tavrik.dispatchTogether(
        everySecond.map(({ uuid, [fields.number]: seen = null }) =>
          tavrik.entry({ listId, uuid }).update({ ...one(fields.number, written), seen: one(fields.number, seen) }),
        ),
        { isDivisible: true },
      ),
    countMany: () =>
      tavrik.dispatch(
        list.bulkAction({
          listElementId: elements.numberId,
          bulkAction: 'set',
          value: written,
          listEntryUuids,
          selectAll: isOfAll,
          filter: null,
        }),
      ),
    archiveMany: () => tavrik.dispatch(list.deprecate({ listEntryUuids, shouldDeleteAll: isOfAll })),
    restoreAll: () => tavrik.dispatch(list.restore({ listEntryUuids: [], shouldRestoreAll: true })),
    nest() {
      const above = all.find(({ uuid }) => uuid === anchor)
      if (anchor === chosen || above?.[`${elements.tree}_parents`]?.includes(chosen)) return
      const place = { elementAllId: elements.tree, beforeAnchorAllId: anchor, targetDepth: Math.floor(where * 3) }
      return tavrik.dispatch(entry.updatePath({ ...place, connected: null }))
    },
    undo: () => tavrik.undo(),
    undoByNotice: () => tavrik.discard(tavrik.getLastStep() ?? ''),
    /** The number from before the last change that its history tells of. */
    async undoInHistory() {
      type Told = { number?: { valueFrom: unknown; valueTo: unknown } }
      const { activities: told } = await entry.loadActivities({})
      const change = told.flatMap(({ changedData }) => (changedData as Told | undefined)?.number ?? [])[0]
      if (!change) return
      const base = { undoes: 'value', values: one(fields.number, change.valueTo) } as const
      await tavrik.dispatch(entry.update({ ...one(fields.number, change.valueFrom), base }))
    },
    redo: () => tavrik.redo(),
    async decide() {
      const refused = tavrik.getQueue().find(({ error }) => error)
      if (refused) await (where < 0.5 ? tavrik.retryAction(refused) : tavrik.dropAction(refused))
      return refused && `${where < 0.5 ? 'tries again' : 'drops'} ${refused.uuid}`
    },
  }
  /** What only the server can do waits for an answer, and behind a refused change for a decision on that. */
  async function waitForDecision(): Promise<void> {
    const pause = () => new Promise(resolve => setTimeout(resolve, 500))
    do await pause()
    while (!tavrik.getQueue().some(({ error }) => error))
  }
  try {
    const done = await Promise.race([deeds[kind](), waitForDecision()])
    if (kind === 'decide') return done ? String(done) : 'nothing to decide'
    return kind === 'add' ? uuid : chosen
  } catch (error) {
    return String(error)
  } finally {
    // What leaves the queue after this was not taken back.
    await noteQueueNow()
  }
}
