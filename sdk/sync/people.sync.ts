/**
 * Names and pictures of others. Entries and messages hold copies of them, for which the server calls no entry changed: the
 * device writes them anew, without a request for each list.
 */
import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { Person } from '#contract/people'
import { authorFieldsOf } from '#shared/activities/comments'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { nameUploader } from '#shared/entries/files'
import { byId } from '#shared/people/groups'
import { renameSenders } from '../activities/notifications'
import { activitiesOf, putActivity } from '../activities/take'
import type { Ask, DataStep, InMemoryDb } from '../interfaces'
import { EditedBuckets, type EntryBuckets } from '../storage/entry-buckets'
import { askUntilCurrent } from '../storage/overtaken'
import { keepUsers, takeUsers } from '../storage/people'
import { defineReplicas } from './replicas'
import { isList, type ListSubject, type Subject } from './subjects'

/**
 * Keyed by the person's id. Lookups below turn a missing id into 0, which counts on nobody having
 * that id.
 */
type People = ReadonlyMap<number, Person>
/** Each single one copies its bucket. */
const maxOneByOne = 200

/** As the server shows people in entries. */
const shownInEntries = ({ registered_at, emailCount, organizationId, updated_at, ...shown }: Person) => shown

/**
 * Looks for the people in four places of an entry: person fields, uploaders of files, the names of
 * creator, editor and archiver, and nothing else. Only entries that mention one of them are
 * written back.
 */
function renameInEntries(step: DataStep, { listId }: ListSubject, people: People): void {
  const fieldsOf = (type: 'Files' | 'Persons') =>
    Object.values(step.get('LIST_ELEMENTS', { listId }) ?? {}).filter(
      ({ elementcategory }) => elementcategory === elementcategoriesByName[type].id,
    )
  // A person field is held as two arrays, the ids and the records shown for them, which belong
  // together by position.
  const fields = fieldsOf('Persons').map(
    ({ uuid }) => ({ ids: `${uuid}_persons`, records: `${uuid}_persons_sort` }) as const,
  )
  const files = fieldsOf('Files').map(({ uuid }) => `${uuid}_filesData` as const)
  // Gives undefined for whoever is not among the renamed, so that the checks further down leave
  // the held name alone instead of clearing it.
  const nameOf = (id: number | null | undefined) => people.get(id ?? 0)?.displayname
  function rename(entry: ListEntry): ListEntry | undefined {
    const values: Partial<ListEntry> = {}
    for (const { ids, records } of fields)
      if (entry[ids]?.some(id => people.has(id)))
        values[records] = entry[records]?.map((held, place) => {
          // With ids [7, 9] of which only 9 was renamed, the record at place 0 stays as it is and
          // the one at place 1 is replaced.
          const person = people.get(entry[ids]?.[place] ?? 0)
          return person ? shownInEntries(person) : held
        })
    for (const key of files) {
      const held = (entry[key] ?? []) as StoredFile[]
      if (held.some(({ broughtBy }) => people.has(broughtBy ?? 0)))
        values[key] = held.map(file => nameUploader(file, id => people.get(id)))
    }
    const [creator, editor, archiver] = [entry.created_by, entry.updated_by, entry.deprecated_by].map(nameOf)
    if (creator !== undefined) values.created_by_displayname = creator
    if (editor !== undefined) values.updated_by_displayname = editor
    if (archiver !== undefined) values.deprecated_by_displayname = archiver
    // Without any value to change there is no new entry, and the caller's flatMap drops it.
    return Object.keys(values).length ? { ...entry, ...values } : undefined
  }
  const held = step.get('LIST_ENTRIES', { listId })
  const renamed = Array.from(held?.values() ?? []).flatMap(entry => rename(entry) ?? [])
  // Up to 200 entries are set one by one. From 201 on they go into one edited copy of all buckets,
  // which is set once.
  if (renamed.length > maxOneByOne) {
    const all = new EditedBuckets(held as EntryBuckets)
    for (const entry of renamed) all.put(entry)
    step.set('LIST_ENTRIES', { listId }, all)
  } else for (const entry of renamed) step.set('LIST_ENTRY', { listId, uuid: entry.uuid }, entry)
}

/**
 * Workspaces have no entries, but activities are held for both kinds of subject, with the author's
 * fields copied into them.
 */
function renameIn(step: DataStep, subject: Subject, people: People): void {
  if (isList(subject)) renameInEntries(step, subject, people)
  for (const activity of activitiesOf(step, subject)) {
    const author = people.get(activity.userId ?? 0)
    if (author) putActivity(step, { ...activity, ...authorFieldsOf(author) })
  }
}

/**
 * Takes the subjects with a synchronization first, through updateCopy, and then the lists that are
 * needed at the moment without having one. Each subject gets an update of its own rather than one
 * large step for everything.
 */
async function renameEverywhere(inMemoryDb: InMemoryDb, people: People): Promise<void> {
  const data = inMemoryDb.getData()
  const kept = [
    ...Object.values(data.get('LIST_SYNCHRONIZATIONS', {}) ?? {}).map(({ listId }) => ({ listId })),
    ...Object.values(data.get('WORKSPACE_SYNCHRONIZATIONS', {}) ?? {}).map(({ workspaceId }) => ({ workspaceId })),
  ]
  // One after the other: others have their turn between them.
  for (const subject of kept) await inMemoryDb.updateCopy(subject, 'all', step => renameIn(step, subject, people))
  // Workspaces add nothing to this set; it keeps lists that were done above from being done twice.
  const keptIds = new Set(kept.flatMap(subject => ('listId' in subject ? subject.listId : [])))
  for (const listId of inMemoryDb.getNeededListIds())
    if (!keptIds.has(listId)) await inMemoryDb.update(step => renameIn(step, { listId }, people))
}

const pageLength = 500

/**
 * Asks page by page until one is shorter than the limit. With exactly 1000 people the third page
 * is empty and ends the loop. An id that comes on two pages counts once.
 */
async function askForCollaboratorIds(ask: Ask): Promise<ReadonlySet<number>> {
  const ids = new Set<number>()
  for (let skip = 0; ; skip += pageLength) {
    const page = await ask('GET users/me/views/user-assignments/suggested-users', { limit: pageLength, skip })
    for (const { id } of page) ids.add(id)
    if (page.length < pageLength) return ids
  }
}

export default defineReplicas({
  person: {
    /** Whoever has left a place has nothing to do with its people any more, and is not to read their names. */
    collaborators: {
      times: ['places'],
      async update({ inMemoryDb, tavrikFetch }, write) {
        // A new device has nothing of before.
        if (!inMemoryDb.getData().get('USER_RESOURCES_SYNC_TIMESTAMPS', {})) return
        const ids = await askUntilCurrent(inMemoryDb, ['USERS'], () => askForCollaboratorIds(tavrikFetch))
        // The person stays in any case, whether or not the answer contains them.
        await write(step => keepUsers(step, id => ids.has(id) || id === step.get('CURRENT_USER', {})?.id))
      },
    },
    people: {
      times: ['people'],
      async update({ inMemoryDb, tavrikFetch }, write) {
        const known = inMemoryDb.getData().get('USER_RESOURCES_SYNC_TIMESTAMPS', {})
        // A new device has nothing of before.
        if (!known) return
        // Where no count of renames was noted yet, this asks from 0, that is for all of them.
        const people = await tavrikFetch('GET users/me/renamed-people', { since: Number(known.people ?? 0) })
        if (!people.length) return
        // Others share a place with this person, who need not know of them.
        await write(step => {
          // Only people already held are taken, so a rename never adds somebody to USERS.
          const held = byId(step.get('USERS', {}) ?? [])
          takeUsers(
            step,
            people.filter(({ id }) => held.has(id)),
          )
          // Senders are renamed from the full answer, also where the person is not held in USERS.
          renameSenders(step, byId(people))
        })
        // If this fails, the update fails with it and synchronizePerson does not note the new
        // times. The same people are then asked for again, and writing their names twice does no
        // harm.
        await renameEverywhere(inMemoryDb, byId(people))
      },
    },
  },
})
