/**
 * What the entry cards of one list have in common: its fields, and how the user reads their values. It is followed once
 * for as long as a card of the list is on the page, so 200 cards ask the store no more than one does.
 */

import { type CellContext, makeCellContext } from '#client/controls'
import {
  findService,
  type Observable,
  ObservableValue,
  peek,
  Scope,
  type Services,
  ServicesContext,
  type Stop,
} from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import type { Reminder } from '#contract/reminders'
import type { QueuedAction } from '#contract/store'
import { TavrikError } from '#shared/errors/errors'
import { findColorfulCategory } from '#shared/lists/colorful-entries'
import { getTaskData, type TaskData } from '#shared/tasks/tasks'
import { type EntryRights, followEntryRights } from '../entry-rights'
import { openTags } from '../tags/open-tags'
import type { UserTagsService } from '../tags/user-tags-service'

export interface CardList {
  readonly list$: Observable<List>
  /** None until they are loaded. */
  readonly listElements$: Observable<readonly ListElement[]>
  readonly rights: EntryRights
  readonly taskData$: Observable<TaskData | null>
  readonly cellContext$: Observable<CellContext>
  /** Changes that the server has not confirmed for about a second, by the uuid of their entry. */
  readonly waitingEntries$: Observable<WaitingEntries>
  /** The user's own, which hangs on none of the entry's dates. */
  findReminder(entry: ListEntry): Reminder | undefined
  /** Once they are loaded. */
  readonly tags$: Observable<UserTagsService | undefined>
  /** What is new for the user in this entry. */
  countNotifications(entry: ListEntry): number
  /** Absent in lists whose entries have no colours. */
  findColor(entry: ListEntry): string | undefined
  /** Hears of each change of this entry in the store. */
  followEntry(uuid: string, onChange: (entry: ListEntry) => void): Stop
}
export type WaitingState = 'waiting' | 'failed'
type WaitingEntries = Readonly<Record<string, WaitingState>>

interface SharedList {
  cards: CardList
  scope: Scope
  users: number
}
const sharedLists = new WeakMap<Services['TavrikStore'], Map<number, SharedList>>()

/** Follows the list that is shown, also when it becomes another one. */
export function followCardList(scope: Scope, list$: Observable<List>): Observable<CardList> {
  let use = scope.child('cards of a list')
  const cards$ = ObservableValue(openCardList(use, peek(list$)))
  scope.own(
    list$.onChange((list, previous) => {
      if (list.id === previous?.id) return
      const former = use
      use = scope.child('cards of a list')
      cards$.setValue(openCardList(use, list))
      former.end()
    }),
  )
  return cards$.readOnly()
}

/** Ends with the last scope that asked for this list. */
function openCardList(scope: Scope, list: List): CardList {
  const store = scope.service('TavrikStore')
  const lists = sharedLists.get(store) ?? new Map<number, SharedList>()
  sharedLists.set(store, lists)
  const id = list.id
  const shared = lists.get(id) ?? followList(scope, list)
  lists.set(id, shared)
  shared.users++
  scope.own(() => {
    if (--shared.users) return
    lists.delete(id)
    shared.scope.end()
  })
  return shared.cards
}

function followList(asking: Scope, list: List): SharedList {
  const scope = new Scope('cards of a list')
  scope.offer(ServicesContext, asking.service('Injector'))
  const store = scope.service('TavrikStore')
  const id = list.id
  const list$ = ObservableValue(list)
  scope.own(store.list({ id }).subscribe(changed => list$.setValue(changed)))
  const listElements$ = ObservableValue<readonly ListElement[]>([])
  const elements = store.elements({ listId: id })
  scope.own(elements.subscribe(({ elements }) => listElements$.setValue(elements)))
  // Until the store has them, cards show their titles.
  elements.load().then(
    loaded => scope.isEnded || listElements$.setValue(loaded),
    () => {},
  )
  const rights = followEntryRights(scope, list)
  const reminders = findService(scope, 'ReminderService')
  const notifications = findService(scope, 'NotificationService')
  const hasColors = scope.service('appConfig').get('supportsListAddon.colorfulEntries')
  const taskData$ = scope.ComputedObservableValue([list$, listElements$], (list, listElements) =>
    getTaskData({ list, listElements }),
  )
  return {
    scope,
    users: 0,
    cards: {
      list$: list$.readOnly(),
      listElements$: listElements$.readOnly(),
      rights,
      taskData$,
      cellContext$: makeCellContext(
        scope,
        taskData$,
        rights.canEdit$,
        scope.service('ListFilterService').findSearchedTexts,
      ),
      waitingEntries$: followQueue(scope, id),
      findReminder: ({ id }) => (id === undefined ? undefined : reminders?.findReminder(id, null)),
      tags$: openTags(scope),
      countNotifications: ({ id }) =>
        (id !== undefined && notifications?.newNotificationsCountPerListAndEntry$.getValue()[list.id]?.[id]) || 0,
      findColor(listEntry) {
        if (!hasColors) return undefined
        const category = findColorfulCategory({
          list: list$.getValue(),
          listElements: listElements$.getValue(),
          listEntry,
        })
        return category?.colorHex
      },
      followEntry: followEntries(scope, id),
    },
  }
}

function followEntries(scope: Scope, listId: number): CardList['followEntry'] {
  const followers = new Map<string, Set<(entry: ListEntry) => void>>()
  scope.own(
    scope
      .service('TavrikStore')
      .entries({ listId })
      .subscribe(({ added = [], changed = [], removed = [] }) => {
        for (const entry of [...added, ...changed, ...removed]) {
          for (const tell of followers.get(entry.uuid) ?? []) tell(entry)
        }
      }),
  )
  return (uuid, onChange) => {
    const ofEntry = followers.get(uuid) ?? new Set()
    followers.set(uuid, ofEntry.add(onChange))
    return () => {
      ofEntry.delete(onChange)
      if (!ofEntry.size) followers.delete(uuid)
    }
  }
}

/** An entry whose change is confirmed sooner bears no mark. */
const waitingMarkDelayMs = 1000

function followQueue(scope: Scope, listId: number): Observable<WaitingEntries> {
  const { getQueue, onQueueChange } = scope.service('TavrikStore')
  const waiting$ = ObservableValue.withOptions<WaitingEntries>({}, { distinctUntilChanged: true })
  let queuedSince = new Map<string, number>()
  let isTimerSet = false

  function update(): void {
    const now = Date.now()
    const actions = getQueue().filter(
      ({ resource, identifiers }) => resource === 'LIST_ENTRY' && isOf(identifiers, listId),
    )
    queuedSince = new Map(actions.map(({ uuid }) => [uuid, queuedSince.get(uuid) ?? now]))
    const late = actions.filter(({ uuid }) => now - (queuedSince.get(uuid) ?? now) >= waitingMarkDelayMs)
    waiting$.setValue(stateByEntry(late))
    if (late.length === actions.length || isTimerSet) return
    isTimerSet = true
    scope.after(waitingMarkDelayMs, () => {
      isTimerSet = false
      update()
    })
  }
  scope.own(onQueueChange(update))
  update()
  return waiting$.readOnly()
}

const isOf = (identifiers: { listId?: number }, listId: number) => identifiers.listId === listId

/** A file that lacks nothing but a connection has an error, too, and goes up by itself. */
const hasFailed = ({ error }: QueuedAction) => Boolean(error) && TavrikError.from(error).key !== 'NOT_AVAILABLE_OFFLINE'

function stateByEntry(actions: readonly QueuedAction[]): WaitingEntries {
  const states: Record<string, WaitingState> = {}
  for (const action of actions) {
    const { uuid } = action.identifiers as { uuid: string }
    states[uuid] = hasFailed(action) || states[uuid] === 'failed' ? 'failed' : 'waiting'
  }
  return states
}
