import { type Observable, ObservableValue, type Scope } from '#client/core'
import type { ListElement } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'

export type FieldsByListId = Readonly<Record<number, readonly ListElement[]>>

export interface FieldsOfLists {
  /** Null until every list has answered. A list whose fields could not be loaded is missing. */
  listElementsByListId$: Observable<FieldsByListId | null>
  failures$: Observable<readonly TavrikError[]>
  /** Asks again where it failed. */
  retry(): Promise<void>
}

/** The fields of several lists, for as long as somebody shows their entries. */
export function followFieldsOfLists(scope: Scope, listIds$: Observable<readonly number[]>): FieldsOfLists {
  const { elements } = scope.service('TavrikStore')
  const held = new Map<number, readonly ListElement[]>()
  const failures = new Map<number, TavrikError>()
  const followed = new Map<number, Scope>()
  const listElementsByListId$ = ObservableValue<FieldsByListId | null>(null)
  const failures$ = ObservableValue<readonly TavrikError[]>([])
  let latest = 0
  let isSettled = false

  function publish(): void {
    failures$.setValue([...failures.values()])
    listElementsByListId$.setValue(Object.fromEntries(held))
  }
  async function loadFields(listId: number): Promise<void> {
    try {
      const loaded = await elements({ listId }).load()
      if (followed.has(listId)) held.set(listId, loaded)
      failures.delete(listId)
    } catch (error) {
      failures.set(listId, TavrikError.from(error))
    }
  }
  function followOne(listId: number): void {
    const life = scope.child('fields')
    followed.set(listId, life)
    life.own(
      elements({ listId }).subscribe(changed => {
        held.set(listId, changed.elements)
        failures.delete(listId)
        if (isSettled) publish()
      }),
    )
  }
  async function follow(listIds: readonly number[]): Promise<void> {
    const question = ++latest
    isSettled = false
    for (const [listId, life] of followed) {
      if (listIds.includes(listId)) continue
      life.end()
      for (const known of [followed, held, failures]) known.delete(listId)
    }
    for (const listId of listIds) if (!followed.has(listId)) followOne(listId)
    await Promise.all(listIds.filter(listId => !held.has(listId)).map(loadFields))
    if (question !== latest || scope.isEnded) return
    isSettled = true
    publish()
  }
  scope.own(listIds$.stream(listIds => void follow(listIds)))
  return { listElementsByListId$, failures$, retry: () => follow([...followed.keys()]) }
}
