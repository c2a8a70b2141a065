/** Mara's lists on which everything hangs that can follow an entry, and her computer, on which entries change. */
import { expect, onTestFinished, vi } from 'vitest'
import type { ActionName, IdentifiersOf, PayloadOf } from '#contract/define'
import type { EntryValues } from '#contract/entries'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { openReadingStore } from '../../sdk/queries/testing'
import { add, aggregate, held, numberOf } from '../../server/elements/testing'
import { openContent } from '../../server/lists/testing-content'

/**
 * Used twice: valuesOf turns it into the values of an entry, and the test reads from it what the
 * followers have to show. A flag that is left out means no.
 */
export interface Task {
  name: string
  /**
   * Left out, no number is written, and the expected sums count it as 0.
   */
  hours?: number
  isForJonas?: boolean
  isDue?: boolean
  isForFern?: boolean
}
/** Jonas sees only what is assigned to them, and is reminded of what is due, as Mara is. */
export async function openGarden() {
  // Set before openContent, so that it holds when the app starts. Port 0 lets the system pick a
  // free one, which the way by mail asks for later.
  vi.stubEnv('TAVRIK_MAIL_PORT', '0')
  vi.stubEnv('TAVRIK_MAIL_DOMAIN', 'lists.example.org')
  onTestFinished(() => void vi.unstubAllEnvs())
  const opened = await openContent()
  const { ask, act, field, list, listId, workspaceId, addField, share } = opened
  // Makes a further list in the same workspace.
  const make = (name: string, resourceType: string) => act('CREATE_LIST', {}, { workspaceId, name, resourceType })
  const garden = await make('Garden', 'database')
  const autumn = await make('Autumn', 'taskList')
  const hours = await addField('Number')
  const grows = await addField('References', { childListUUID: garden.uuid, multiple: true })
  // Read after the references field was added, because that field brings a mirrored element into
  // Garden, which is found below by mirrorElementUUID.
  const ofGarden = await ask('GET lists/:listAllId/elements', { listAllId: garden.id })
  const name = ofGarden.find(({ isPrimary }) => isPrimary) as typeof hours
  const named = ofGarden.find(({ elementData }) => elementData?.mirrorElementUUID === grows.uuid) as typeof hours
  // Answers with the key under which entries carry the result, so that a reader can write
  // entry[garden.twice].
  async function addFormula(of: number, number: unknown) {
    const uuid = createUUID()
    const formulaData = { expression: numberOf(number) }
    const { elementcategory } = hours
    await act('CREATE_LIST_ELEMENT', { listId: of, uuid }, { name: 'Formula', elementcategory, formulaData })
    return `${uuid}_number` as const
  }
  const fern = { listId: garden.id, uuid: createUUID() }
  await act('CREATE_LIST_ENTRY', fern, toValue(`${name.uuid}_text`, 'Fern'))
  // The hash has to be the one in the address that the way by mail builds. The ids say which
  // fields take the subject, the assignee and the date of a mail.
  const emails = {
    hash: 'h4sh',
    elementIds: { subject: field('title').id, assignTo: field('assignments').id, date: field('dueDate').id },
  }
  await ask('PUT lists/:listAllId', { settings: { emails } }, list)

  // Shared twice, because the restriction needs the id that the first call answers with. The
  // second narrows Jonas to entries whose assignments contain him.
  const { userId } = await share('jonas')
  const assigned = { elementId: field('assignments').id, filterPersons: [userId], modus: 'contains' }
  const jonas = await share('jonas', 'listUser', { entryRestrictions: { filter: { AND: { TERMS: [assigned] } } } })
  // Both make the same template, each for themselves: one day before the due date.
  for (const person of [ask, jonas.ask]) {
    const reminderTemplate = { uuid: createUUID(), offset: '1 day', listId, elementId: field('dueDate').id }
    await person('POST users/me/reminders/templates', { reminderTemplate })
  }
  // The formula twice doubles the hours of a task, so 5 gives 10; total stands on Garden's entries
  // and sums the hours of the tasks that refer to them.
  return {
    ...opened,
    jonas,
    garden,
    autumn,
    fern,
    hours,
    grows,
    named: `${named.uuid}_references_sort` as const,
    twice: await addFormula(listId, add(held(hours), held(hours))),
    total: await addFormula(garden.id, aggregate('number', 'sum', named, hours)),
    // What is missing or false spreads nothing, so an update made from it leaves those fields
    // alone. Walls, with 5 hours and a due date, gets a title, a number and a date, but no persons
    // and no references.
    valuesOf: ({ name, hours: count, isForJonas, isDue, isForFern }: Task): EntryValues => ({
      ...toValue(`${field('title').uuid}_text`, name),
      ...(count && toValue(`${hours.uuid}_number`, count)),
      ...(isForJonas && toValue(`${field('assignments').uuid}_persons`, [userId])),
      ...(isDue && toValue(`${field('dueDate').uuid}_date`, '2131-03-03')),
      ...(isForFern && toValue(`${grows.uuid}_references`, [fern.uuid])),
    }),
  }
}
export type Garden = Awaited<ReturnType<typeof openGarden>>

/** Mara's computer, on which everything is done. */
export async function openComputer({ url, signInSample, listId, garden, autumn }: Garden) {
  const listIds = [listId, garden.id, autumn.id]
  const store = await openReadingStore({ url, token: signInSample(), listIds, isKeeping: true })
  const { optimisticState } = store
  // Waits until the queue is empty. It compares messages instead of a length, so a failure shows
  // the errors of what is stuck.
  const whenSent = () =>
    vi.waitFor(() => expect(optimisticState.getQueue().map(({ error }) => error?.message)).toEqual([]), 150_000)
  // Reverting an action yields the uuids that revert it in turn, so feeding the answer back in
  // makes the change come again.
  async function revert(uuids: readonly string[]): Promise<readonly string[]> {
    const undone: string[] = []
    for (const uuid of uuids) undone.push(...(await optimisticState.revertAction({ uuid })).addToTargetStack)
    await whenSent()
    return undone
  }
  async function dispatch<Name extends ActionName>(
    action: Name,
    identifiers: IdentifiersOf<Name>,
    payload: PayloadOf<Name>,
    how: object = {},
  ): Promise<string> {
    // The uuid is spread last, so nothing in how can replace it, and the one returned is the one
    // to revert.
    const uuid = createUUID()
    await optimisticState.dispatch({ action, identifiers, payload, ...how, uuid } as never)
    return uuid
  }
  return {
    ...store,
    dispatch,
    whenSent,
    /** Answers with how it is taken back, and that with how it comes again. */
    async run<Name extends ActionName>(action: Name, identifiers: IdentifiersOf<Name>, payload: PayloadOf<Name>) {
      const uuid = await dispatch(action, identifiers, payload)
      await whenSent()
      // Undoing and redoing are calls in a chain: run gives undo, and awaiting undo() gives redo.
      // Both wait until the queue is empty, so the next step starts from what has been sent.
      return async () => {
        const undone = await revert([uuid])
        return () => revert(undone)
      }
    },
  }
}
export type Computer = Awaited<ReturnType<typeof openComputer>>
