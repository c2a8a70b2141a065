/**
 * What two people with different rights find of a task on which everything hangs, wherever it goes: Mara, who owns the
 * lists, and Jonas, who works in those of tasks and can't see the garden, from where the task is referred to.
 */
import { expect, test } from 'vitest'
import type { ActionName, ActionObject, IdentifiersOf, PayloadOf } from '#contract/define'
import type { EntryReference, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { openTask } from '../server/belongings/testing'
import { openDevice } from './actions/device'
import type { ActionWorld } from './actions/world'

/**
 * Builds on the task that openTask makes and ties two more things to it: Fern, an entry in a
 * garden that Jonas can't see, and the subentry Water. What it returns can run actions as Mara on
 * a device and then tell, as plain lines of text, what each person finds.
 */
async function openRichTask() {
  const opened = await openTask()
  const { ask, act, addField, field, listId, workspaceId, task, place, target, jonas, open, readHanging } = opened
  const token = opened.signInSample('mara')
  const fieldsOf = (listAllId: number) => ask('GET lists/:listAllId/elements', { listAllId })
  const garden = await act('CREATE_LIST', {}, { workspaceId, name: 'Garden', resourceType: 'database' })
  // The field in the list of tasks gets a counterpart in the garden, whose id is in
  // mirrorElementUUID. Fern is tied to the task through that counterpart, and the reference then
  // shows at both ends: "Plants: … Fern" and "Fern: Plants".
  const grows = await addField('References', { childListUUID: garden.uuid, multiple: true })
  const fern = toValue(`${(await fieldsOf(garden.id))[0]?.uuid as string}_text`, 'Fern')
  const named = toValue(`${grows.elementData?.mirrorElementUUID as string}_references`, [task.uuid])
  await act('CREATE_LIST_ENTRY', { listId: garden.id, uuid: createUUID() }, { ...fern, ...named })
  // Water turns up twice in what is seen: as a reference of Plants, and as an entry with a line of
  // its own.
  const subentry = { uuid: createUUID(), ...toValue(`${field('title').uuid}_text`, 'Water') }
  await act('CREATE_SUBENTRY', place, { subentry, listElementUuid: field('subtasks').uuid })
  const device = await openDevice({ ...opened, owner: { token } } as unknown as ActionWorld)

  const lists = { tasks: listId, autumn: target.id, garden: garden.id }
  const people = { Mara: { ask, token }, Jonas: jonas }
  // The refusal is looked at first, so a reference that the person may not see is always "hidden",
  // archived or not.
  const sayReference = ({ displayString, ACCESS_DENIED, deprecated_at }: EntryReference) =>
    ACCESS_DENIED ? 'hidden' : `${displayString}${deprecated_at ? ' (archived)' : ''}`
  // A field without a value adds nothing, a list adds each of its items, and a single value adds
  // itself. So two fields with ["a", "b"] and null give ["a", "b"].
  const read = (elements: readonly ListElement[], entry: ListEntry, key: string) =>
    elements.flatMap(({ uuid }) => entry[`${uuid}_${key}` as keyof ListEntry] ?? []) as unknown[]

  /** One line for each live entry that the person finds. */
  async function look(name: keyof typeof people, list: keyof typeof lists): Promise<string[]> {
    const person = people[name]
    // The fields are asked for as Mara even when Jonas looks, while the entries are asked for as
    // himself. What differs between the two is thus due to the entries alone.
    const elements = await fieldsOf(lists[list])
    const entries = await person.ask('POST lists/:listAllId/entries/filter', {}, { listAllId: lists[list] })
    const lines = entries.map(async entry => {
      // Pictures inside a text count as files, too: "files/ab-1" gives the id "ab-1". Only the
      // first one in each text is found.
      const pictures = read(elements, entry, 'text').flatMap(text => /files\/([\w-]+)/.exec(String(text))?.[1] ?? [])
      const files = [...read(elements, entry, 'files'), ...pictures]
      // Only files that open with the person's own token count. One that is still named in the
      // entry but can't be fetched any more lowers the number.
      const opened = (await Promise.all(files.map(id => open(person.token, id)))).filter(status => status === 200)
      const { reminders, followers, stars } = readHanging(entry)
      const has = {
        file: opened.length,
        comment: entry.comment_count,
        reminder: reminders[name],
        follower: followers[name],
        star: stars[name],
        repetition: entry.occurrence && 1,
      }
      // What is zero or missing is left out, so 2 files and 0 comments become just "2 file".
      const hanging = Object.entries(has).flatMap(([what, count]) => (count ? `${count} ${what}` : []))
      const references = read(elements, entry, 'references_sort').map(each => sayReference(each as EntryReference))
      // An entry with nothing to tell would end in a colon, as "Water: " does; that is cut off to
      // leave "Water".
      return `${entry.displayString}: ${[...references, ...hanging].join(', ')}`.replace(/: $/, '')
    })
    // Sorted, so the order in which the server answers doesn't matter, but the expected lines have
    // to be in this order as well. Equal lines stay, which is how a copied Water shows as two.
    return (await Promise.all(lines)).sort()
  }
  return {
    ...opened,
    garden,
    /** As Mara on her device. Answers with how it is taken back. */
    async run<Name extends ActionName>(
      action: Name,
      identifiers: IdentifiersOf<Name>,
      payload: PayloadOf<Name>,
    ): Promise<() => Promise<void>> {
      const { uuid, answer } = device.dispatch({ action, identifiers, payload } as ActionObject<Name>, {
        waitForServerResponse: true,
        manualErrorHandling: true,
      })
      // What people find is asked from the server, not from the device. So the action has to be
      // answered and nothing may be left to send before anybody looks; the same goes for taking it
      // back.
      await answer
      await device.whenSent()
      return async () => {
        await device.optimisticState.revertAction({ uuid })
        await device.whenSent()
      }
    },
    /** Lists that hold nothing are left out. */
    async lookAround() {
      // A list without live entries gets no key. An expectation that doesn't mention a list
      // therefore claims that it is empty, as the list of tasks is after a move.
      const seen: Record<string, string[]> = {}
      for (const name of ['Mara', 'Jonas'] as const)
        for (const list of name === 'Mara'
          ? (['tasks', 'autumn', 'garden'] as const)
          : (['tasks', 'autumn'] as const)) {
          const entries = await look(name, list)
          if (entries.length) seen[`${name}, ${list}`] = entries
        }
      return seen
    },
  }
}
type Rich = Awaited<ReturnType<typeof openRichTask>>
/**
 * The result isn't used by the test. Roads that end in an undo call it themselves, as in (await
 * copy(world))().
 */
type Road = (world: Rich) => Promise<unknown>

const copy = ({ run, listId, task }: Rich) => run('COPY_LIST_ENTRIES', { listId }, { listEntryUuids: [task.uuid] })
const archive = ({ run, place }: Rich, payload = {}) => run('DEPRECATE_LIST_ENTRY', place, payload)
/** As the dialog does it, with the values for which the other list has a field. */
async function bring(
  { run, ask, listId, task, target }: Pick<Rich, 'run' | 'ask' | 'listId' | 'task'> & { target: { id: number } },
  deprecateSourceEntries: boolean,
) {
  // The server suggests which field goes to which, so only fields that exist in the other list by
  // now can take a value. The last argument decides between the two kinds: false leaves the source
  // as it is, true archives it and makes this a move. The new entry gets an id of its own, mapped
  // from the old one.
  const to = { listAllId: listId, targetListAllId: target.id }
  const { suggestionsMap } = await ask('GET lists/:listAllId/elementMappingSuggestions/:targetListAllId', to)
  const payload = { targetListId: target.id, listEntryUuids: [task.uuid], suggestionsMap, deprecateSourceEntries }
  return run('MOVE_LIST_ENTRIES_TO_LIST', { listId }, { ...payload, listEntryUuidMap: { [task.uuid]: createUUID() } })
}

/** Mara and Jonas have one each of what is their own. */
const own = '2 file, 1 comment, 1 reminder, 1 follower, 1 star, 1 repetition'
/**
 * The state before any road is taken, and the one that each undo has to restore in full. "autumn"
 * is missing because nothing is in it.
 */
const untouched = {
  'Mara, tasks': [`Plants: Water, Fern, ${own}`, 'Water'],
  'Mara, garden': ['Fern: Plants'],
  'Jonas, tasks': [`Plants: Water, hidden, ${own}`, 'Water'],
}
const roads: [string, Road, Record<string, string[]>][] = [
  [
    'copied',
    copy,
    {
      'Mara, tasks': ['Plants: Water, Fern, 2 file', `Plants: Water, Fern, ${own}`, 'Water', 'Water'],
      'Mara, garden': ['Fern: Plants, Plants'],
      // He is assigned to the copy, too, and follows it by that.
      'Jonas, tasks': [`Plants: Water, hidden, ${own}`, 'Plants: Water, hidden, 2 file, 1 follower', 'Water', 'Water'],
    },
  ],
  ['copied, and undone', async world => (await copy(world))(), untouched],
  [
    'copied to another list',
    world => bring(world, false),
    {
      ...untouched,
      'Mara, autumn': ['Plants: Water, 2 file, 1 comment', 'Water'],
      'Jonas, autumn': ['Plants: Water, 2 file, 1 comment, 1 follower', 'Water'],
    },
  ],
  [
    'moved to another list',
    world => bring(world, true),
    {
      'Mara, autumn': [`Plants: Water, ${own}`, 'Water'],
      // That list has no field for it. The archived task leads on to where it was moved.
      'Mara, garden': ['Fern: Plants (archived)'],
      'Jonas, autumn': [`Plants: Water, ${own}`, 'Water'],
    },
  ],
  [
    'moved to another list that the garden refers to',
    async world => {
      // The field has to be there before the task is brought over, as the suggestions are made
      // from the fields of that moment. Compare the move without it: there Fern is left with the
      // archived task, here it refers to the one that lives on.
      const field = { listId: world.target.id, uuid: createUUID() }
      const elementData = { childListUUID: world.garden.uuid, multiple: true }
      const elementcategory = elementcategoriesByName.References.id
      await world.run('CREATE_LIST_ELEMENT', field, { name: 'Grows', elementcategory, elementData })
      await bring(world, true)
    },
    {
      'Mara, autumn': [`Plants: Water, Fern, ${own}`, 'Water'],
      'Mara, garden': ['Fern: Plants'],
      'Jonas, autumn': [`Plants: Water, hidden, ${own}`, 'Water'],
    },
  ],
  [
    'moved by mistake, and back',
    async world => {
      await bring(world, true)
      // The moved task has another id than the one it came from, so it is looked up by its title
      // in the other list. Then the same move is made with source and target exchanged.
      const task = world.entriesOf(world.target.id).Plants as ListEntry
      await bring({ ...world, listId: world.target.id, task, target: { id: world.listId } }, true)
    },
    untouched,
  ],
  ['archived', archive, { 'Mara, garden': ['Fern: Plants (archived)'] }],
  ['archived, and undone', async world => (await archive(world))(), untouched],
  [
    'archived without its references, and undone',
    async world => (await archive(world, { removeEntriesFromReferences: true }))(),
    untouched,
  ],
  [
    'deleted',
    async world => {
      // Archived first, then deleted. Unlike after archiving alone, Fern must not keep a reference
      // to it, so its line is the bare name.
      await archive(world)
      await world.run('DELETE_LIST_ENTRY', world.place, {})
    },
    { 'Mara, garden': ['Fern'] },
  ],
  [
    'taken to another organization with its folder',
    async ({ run, people, signInSample, runtime, ask, workspaceId }) => {
      // Mara isn't in Amira's organization. Amira gives her an access there first, and only then
      // does Mara transfer the folder. Everything that hangs on the task has to come along
      // unchanged, for Jonas as well.
      const user = people.findCaller(signInSample('amira'))?.user as User
      const organizationId = user.organizationId as number
      const access = { uuid: createUUID(), userId: (await ask('GET auth/currentuser')).id, roleId: 'organizationUser' }
      await runtime.actAs({ user })('CREATE_ORGANIZATION_ACCESS', { organizationId }, access)
      await run('TRANSFER_WORKSPACE_TO_ORGANIZATION', { id: workspaceId }, { organizationId })
    },
    untouched,
  ],
]
// Only the first item of a row goes into the title. Each road gets a new world, because it changes
// the lists for good.
test.each(roads)('%s', async (_, go, found) => {
  const world = await openRichTask()
  await go(world)
  expect(await world.lookAround()).toEqual(found)
})
