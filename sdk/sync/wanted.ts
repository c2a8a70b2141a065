/** Makes the set of copies that nobody asked for themselves equal to what an app wants here. */
import type { CopyOptions } from '#contract/synchronization'
import { fetchLastWords } from '../activities/last-words'
import type { Collaborators } from '../interfaces'
import { findRecord, isList, isLostList, keyOf, type Subject } from './subjects'

export interface WantedCopies {
  listIds: readonly number[]
  workspaceIds: readonly number[]
  syncOptionsByListId?: Readonly<Record<number, CopyOptions>>
  syncOptionsByWorkspaceId?: Readonly<Record<number, CopyOptions>>
}

interface Parts {
  create(subject: Subject, options: CopyOptions): Promise<void>
  remove(subject: Subject): Promise<void>
  queue(subjects: readonly Subject[]): void
}

export function makeEnsureSynchronizations(collaborators: Collaborators, { create, remove, queue }: Parts) {
  const { inMemoryDb } = collaborators
  let turn: Promise<unknown> = Promise.resolve()

  async function ensure({
    listIds,
    workspaceIds,
    syncOptionsByListId = {},
    syncOptionsByWorkspaceId = {},
  }: WantedCopies): Promise<void> {
    await inMemoryDb.initialLoad
    const data = inMemoryDb.getData()
    const lists = data.get('LIST_SYNCHRONIZATIONS', {}) ?? {}
    const workspaces = data.get('WORKSPACE_SYNCHRONIZATIONS', {}) ?? {}
    const wanted: Subject[] = [
      ...listIds.map(listId => ({ listId })),
      ...workspaceIds.map(workspaceId => ({ workspaceId })),
    ]
    const keys = new Set(wanted.map(keyOf))
    // A deactivated one stays as it is: somebody does not want this list here, or it is too long.
    const missing = wanted.filter(
      subject => !(isList(subject) ? lists[subject.listId] : workspaces[subject.workspaceId]),
    )
    const held: Subject[] = [
      ...Object.values(lists).map(({ listId }) => ({ listId })),
      ...Object.values(workspaces).map(({ workspaceId }) => ({ workspaceId })),
    ]
    // Whoever asked for one themselves keeps it. Of a deactivated one the fields are still here.
    const isNeedless = (subject: Subject) => {
      const record = findRecord(data, subject)
      return record ? record.wasCreatedAutomatically : isLostList(data, subject)
    }
    const needless = held.filter(subject => !keys.has(keyOf(subject)) && isNeedless(subject))
    // Whether they may still have it, only the server knows.
    const doubtful = held.filter(
      subject => findRecord(data, subject) && !isNeedless(subject) && isLostList(data, subject),
    )

    // Entries of the others show titles of what has come or gone.
    const isOtherSight = [...missing, ...needless].some(isList)
    const referring = held.filter(
      subject => isOtherSight && isList(subject) && findRecord(data, subject) && !needless.includes(subject),
    )

    const optionsFor = (subject: Subject) =>
      isList(subject) ? syncOptionsByListId[subject.listId] : syncOptionsByWorkspaceId[subject.workspaceId]
    await Promise.all([
      ...missing.map(subject => create(subject, { ...optionsFor(subject), wasCreatedAutomatically: true })),
      ...needless.map(remove),
    ])
    await fetchLastWords(collaborators, missing)
    queue([...new Set([...missing, ...doubtful, ...referring])])
  }

  return (wanted: WantedCopies): Promise<void> => {
    const ensured = turn.then(() => ensure(wanted))
    turn = ensured.catch(() => {})
    return ensured
  }
}
