import { hasAnswer, keepTrying, type Observable, ObservableValue, type Scope } from '#client/core'
import { type PartialResult, partialResult } from '#client/ui'
import type { ListElement } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'

export type FieldsByListId = Readonly<Record<number, readonly ListElement[]>>

/**
 * The fields of several lists, for as long as somebody shows their entries. Null until the lists are known, and each has
 * answered or failed.
 */
export function followFieldsOfLists(
  scope: Scope,
  listIds$: Observable<readonly number[]>,
): Observable<PartialResult<FieldsByListId> | null> {
  const { elements } = scope.service('TavrikStore')
  const { noteNewFields } = scope.service('VirtualElementsService')
  // Which lists belong here depends on the organization, too.
  const sources = [scope.service('WorkspacesAndListsLiveCache'), scope.service('TavrikOrganizationService')]
  const held = new Map<number, readonly ListElement[]>()
  const failures = new Map<number, TavrikError>()
  const followed = new Map<number, Scope>()
  const fields$ = ObservableValue<PartialResult<FieldsByListId> | null>(null)
  let latest = 0
  let isSettled = false
  let wanted: readonly number[] = []
  const retry = keepTrying(scope, async () => {
    await follow(wanted)
    const failure = [...failures.values()].find(error => !hasAnswer(error))
    if (failure) throw failure
  })
  function publish(): void {
    const missing = [...failures].map(([listId, error]) => ({ listId, error }))
    fields$.setValue(partialResult(Object.fromEntries(held), { missing, retry }))
  }
  async function loadFields(listId: number): Promise<void> {
    try {
      const loaded = await elements({ listId }).load()
      if (followed.has(listId)) held.set(listId, loaded)
      failures.delete(listId)
    } catch (error) {
      if (followed.has(listId)) failures.set(listId, TavrikError.from(error))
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
    // "No lists" is no answer for the first ones.
    if (!followed.size && listIds.length) fields$.setValue(null)
    for (const [listId, life] of followed) {
      if (listIds.includes(listId)) continue
      life.end()
      for (const known of [followed, held, failures]) known.delete(listId)
    }
    for (const listId of listIds) if (!followed.has(listId)) followOne(listId)
    const unknown = listIds.filter(listId => !held.has(listId))
    await Promise.all(unknown.map(loadFields))
    if (unknown.some(listId => held.has(listId))) noteNewFields()
    if (question !== latest || scope.isEnded) return
    isSettled = true
    publish()
  }
  const asked$ = scope.DistinctObservableValue(() => {
    const listIds = listIds$.getValue()
    if (listIds.length) return { listIds }
    if (sources.some(({ isLoading$ }) => isLoading$.getValue())) return null
    return { listIds, failure: sources.map(({ failure$ }) => failure$.getValue()).find(Boolean) }
  })
  scope.own(
    asked$.stream(asked => {
      const askAgain = () => {
        for (const { reload } of sources) void reload()
      }
      if (asked?.failure) fields$.setValue(partialResult({}, { missing: [{ error: asked.failure }], retry: askAgain }))
      else if (asked) {
        wanted = asked.listIds
        retry()
      }
    }),
  )
  return fields$
}
