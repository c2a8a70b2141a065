/** The store's data as the rules for entries want to see it. */
import { pick } from 'es-toolkit'
import type { PublicUser } from '#contract/accounts'
import type { ListElement } from '#contract/lists'
import type { EntryData, EntryStep } from '#shared/entries/data'
import { referenceKeysOf } from '#shared/entries/references'
import type { Data, DataStep } from '../interfaces'

/** Of the person who is signed in the store knows more than entries may hold. */
const shownToOthers = [
  'uuid',
  'shortId',
  'username',
  'fullname',
  'imageLink',
  'isImagePreferred',
] as const satisfies (keyof PublicUser)[]

/**
 * Archived fields are hidden from the rules, which therefore treat them as if the list did not
 * have them.
 */
const live = (elements: Readonly<Record<string, ListElement>>) => {
  const all = Object.entries(elements)
  const held = all.filter(([, element]) => !element.deprecated_at)
  // If nothing was dropped, the same object is returned, so callers that compare by identity see
  // no change.
  return held.length === all.length ? elements : Object.fromEntries(held)
}

/**
 * Reading needs no particular time, so `now` defaults to the clock. Steps pass the time of the
 * action instead.
 */
export const entryData = (data: Data, now: string = new Date().toISOString()): EntryData => ({
  now,
  user: data.get('CURRENT_USER', {}) ?? null,
  list: id => data.get('LIST', { id }),
  elements(listId) {
    const elements = data.get('LIST_ELEMENTS', { listId })
    return elements && live(elements)
  },
  entries: listId => data.get('LIST_ENTRIES', { listId }),
  person(id) {
    // The signed-in user is tried first and wins if both records have this id.
    const user = [data.get('CURRENT_USER', {}), data.get('USER', { id })].find(user => user?.id === id)
    return (
      user && {
        ...pick(user, shownToOthers),
        id,
        displayname: user.displayname ?? user.fullname,
        initials: user.initials ?? '',
      }
    )
  },
  // What an entry does not hold already comes with the server's answer.
  file: () => undefined,
  // Goes through the entries of the list until one holds a readable copy of the reference. Copies
  // marked `ACCESS_DENIED` are passed over, since another entry may hold a full one.
  findReference({ listId, uuid: field }, uuid) {
    for (const entry of data.get('LIST_ENTRIES', { listId })?.values() ?? []) {
      const copies = entry[referenceKeysOf({ uuid: field }).references_sort]
      const known = copies?.find(copy => copy.uuid === uuid && !copy.ACCESS_DENIED)
      if (known) return known
    }
    return undefined
  },
})

/**
 * Reading goes through the step itself, and writing is added on top.
 */
export const entryStep = (step: DataStep, { timestamp }: { timestamp: string }): EntryStep => ({
  ...entryData(step, timestamp),
  // The address comes from the entry, so its `listId` and `uuid` must be set.
  put(entry) {
    step.set('LIST_ENTRY', { listId: entry.listId, uuid: entry.uuid }, entry)
    return entry
  },
  remove: (listId, uuid) => step.set('LIST_ENTRY', { listId, uuid }, null),
})
