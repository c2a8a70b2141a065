/**
 * What is kept on this device: lists and workspaces, all by the same rules. Of each there is one record, which tells
 * how far its copy has come. A deactivated record counts as none.
 */
import type {
  CopyIdentity,
  ListSynchronization,
  ListTimes,
  SyncItem,
  WorkspaceSynchronization,
  WorkspaceTimes,
} from '#contract/synchronization'
import type { Data, DataStep } from '../interfaces'

export type ListSubject = Readonly<{ listId: number }>
export type WorkspaceSubject = Readonly<{ workspaceId: number }>
export type Subject = ListSubject | WorkspaceSubject

export type RecordOf<S extends Subject> = S extends ListSubject ? ListSynchronization : WorkspaceSynchronization
export type TimesOf<S extends Subject> = S extends ListSubject ? ListTimes : WorkspaceTimes

export const isList = (subject: Subject): subject is ListSubject => 'listId' in subject
export const keyOf = (subject: Subject): string =>
  isList(subject) ? `list-${subject.listId}` : `workspace-${subject.workspaceId}`
export const itemOf = (subject: Subject): SyncItem => ({ key: keyOf(subject), ...subject })
export const subjectOf = ({ listId, workspaceId }: SyncItem): Subject =>
  listId === undefined ? { workspaceId: workspaceId as number } : { listId }

/** It is not among the person's lists any more. */
export const isLostList = (data: Data, subject: Subject): boolean =>
  isList(subject) && Boolean(data.get('WORKSPACES_WITH_LISTS', {})) && !data.get('LIST', { id: subject.listId })

const resourceOf = (subject: Subject) => (isList(subject) ? 'LIST_SYNCHRONIZATION' : 'WORKSPACE_SYNCHRONIZATION')

/**
 * To be called before the server is asked, for its answer: whether this list has left the person's sight since. Nobody
 * would let go again of what came in behind it.
 */
export function watchReadScope({ getData }: { getData(): Data }): (listId: number) => boolean {
  const before = getData()
  return listId => Boolean(before.get('LIST', { id: listId })) && isLostList(getData(), { listId })
}

export function findRecord<S extends Subject>(data: Data, subject: S): RecordOf<S> | undefined {
  const record = data.get(resourceOf(subject), subject as never) as ListSynchronization | undefined
  return record?.deactivated_at ? undefined : (record as RecordOf<S> | undefined)
}

export const isSameCopy = (one: CopyIdentity, other: CopyIdentity): boolean =>
  one.copyUuid === other.copyUuid && one.created_at === other.created_at

export const isKept = (data: Data, subject: Subject): boolean =>
  Boolean(findRecord(data, subject)?.wasSynchronizedAtLeastOnce)
/** False where one of the lists that an app wants here is not: it may be too long, or not copied yet. */
export function isEverythingKept(data: Data): boolean {
  const records = [
    ...Object.values(data.get('LIST_SYNCHRONIZATIONS', {}) ?? {}),
    ...Object.values(data.get('WORKSPACE_SYNCHRONIZATIONS', {}) ?? {}),
  ]
  return records.length > 0 && records.every(({ wasSynchronizedAtLeastOnce }) => wasSynchronizedAtLeastOnce)
}
export const setRecord = <S extends Subject>(step: DataStep, subject: S, record: RecordOf<S> | null): void =>
  step.set(resourceOf(subject), subject as never, record as never)
