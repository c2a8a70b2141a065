/** The ways to make, change or take away entries. Each has tasks of its own, which bear its name. */
import { createTransport } from 'nodemailer'
import { onTestFinished } from 'vitest'
import type { ListEntry } from '#contract/entries'
import { constant, createIn, whenCreatedIn } from '#shared/automations/testing'
import { toValue } from '#shared/entries/rules'
import { buildListEmailAddress } from '#shared/lists/list-email'
import { createUUID } from '#shared/utils/random'
import { mailReceiver } from '../../server/mail/incoming/mail-receiver.service'
import type { Computer, Garden, Task } from './garden'

/** Both are there before. */
const plants: Task = { name: 'Plants', hours: 3, isForJonas: true, isDue: true, isForFern: true }
/**
 * Neither for Jonas nor for Fern, so it must stay away from his screen and out of the sum on Fern.
 */
const walls: Task = { name: 'Walls', hours: 5, isDue: true }
/**
 * The name that the test searches for.
 */
const honey: Task = { ...plants, name: 'Honey', hours: 2 }
/**
 * For Fern but not for Jonas: it counts in the sum on Fern, while nothing may tell him of it.
 */
const secret: Task = { ...walls, name: 'Secret', isForFern: true }

/** What a way has to work with: two tasks of its own. */
export async function prepareWay(garden: Garden, computer: Computer, way: string) {
  const { act, listId, valuesOf } = garden
  // Puts the name of the way before the title, by which the test knows whose task it is, and gives
  // a fresh uuid at each call.
  const named = (task: Task) => ({ uuid: createUUID(), ...valuesOf({ ...task, name: `${way}: ${task.name}` }) })
  // Relies on the answer keeping the order of before: first is Plants and second is Walls.
  const [first, second] = (await act('CREATE_LIST_ENTRIES_BULK', { listId }, { entries: before.map(named) })) as [
    ListEntry,
    ListEntry,
  ]
  const both = { listEntryUuids: [first.uuid, second.uuid] }
  // Where garden and computer share a name, that of the computer wins, being spread later.
  return {
    ...garden,
    ...computer,
    way,
    named,
    first,
    second,
    both,
    many: { listId },
    one: { listId, uuid: first.uuid },
    other: { listId, uuid: second.uuid },
    // Nothing happens until it is called. Like run, it answers with the way to undo it, which the
    // ways ending in "undone" and "redone" call.
    create: () => computer.run('CREATE_LIST_ENTRY', { listId, uuid: createUUID() }, named(honey)),
    // Writes title and hours alone, so assignment, date and reference stay those of Plants. This
    // is why roses is built from plants.
    change: () =>
      computer.run('UPDATE_LIST_ENTRY', { listId, uuid: first.uuid }, valuesOf({ name: `${way}: Roses`, hours: 7 })),
    // Sets the whole list of persons: an empty one takes everybody away.
    assign: (uuid: string, userIds: number[]) =>
      computer.run(
        'UPDATE_LIST_ENTRY',
        { listId, uuid },
        toValue(`${garden.field('assignments').uuid}_persons`, userIds),
      ),
    // Sets 9 hours on both tasks in one action, whatever they had: 3 and 5 before, 9 and 9 after.
    changeBoth: () =>
      computer.run(
        'BULK_ACTION_LIST_ENTRIES',
        { listId },
        { ...both, listElementId: garden.hours.id, bulkAction: 'set', value: 9, selectAll: false, returnLimit: 100 },
      ),
  }
}
export type WayContext = Awaited<ReturnType<typeof prepareWay>>

/**
 * Copies the first task into Autumn, or moves it if the source is to be archived.
 */
async function bring({ ask, run, many, one, listId, autumn, first }: WayContext, deprecateSourceEntries: boolean) {
  const to = { listAllId: listId, targetListAllId: autumn.id }
  // The server suggests which field of one list goes to which of the other, and the answer is
  // passed on as it is.
  const { suggestionsMap } = await ask('GET lists/:listAllId/elementMappingSuggestions/:targetListAllId', to)
  const payload = { targetListId: autumn.id, listEntryUuids: [first.uuid], suggestionsMap, deprecateSourceEntries }
  // The uuid of the new entry is fixed here, keyed by that of the old one.
  await run('MOVE_LIST_ENTRIES_TO_LIST', many, { ...payload, listEntryUuidMap: { [one.uuid]: createUUID() } })
}

/**
 * The order counts, as prepareWay takes them for first and second. A way that leaves both tasks as
 * they were ends with this list.
 */
export const before = [plants, walls]
/** Archived by "moved", "archived" and "several archived". References to them are kept, so formulas count them. */
export const archived = [plants, plants, plants]
/**
 * What Plants has become after change.
 */
const roses: Task = { ...plants, name: 'Roses', hours: 7 }
/** With what is there in the end. */
export const ways: Record<string, [go: (context: WayContext) => Promise<unknown>, left: Task[]]> = {
  new: [({ create }) => create(), [...before, honey]],
  'new below another': [
    ({ run, one, named, field }) =>
      run('CREATE_SUBENTRY', one, { subentry: named(honey), listElementUuid: field('subtasks').uuid }),
    [...before, honey],
  ],
  form: [
    ({ run, listId, named }) =>
      run('SUBMIT_LIST_ENTRY_FORM', { listId, uuid: createUUID() }, { entry: named(honey), formViewId: 1 }),
    [...before, honey],
  ],
  'pasted lines': [
    async ({ optimisticState, dispatch, whenSent, listId, named }) => {
      // Both tasks go into one transaction. They use dispatch and not run, since run would wait
      // for an empty queue after the first.
      const transaction = optimisticState.beginTransaction({ isDivisible: true })
      for (const task of [honey, secret])
        await dispatch('CREATE_LIST_ENTRY', { listId, uuid: createUUID() }, named(task), transaction)
      await optimisticState.commitTransaction(transaction)
      // Waited for after the commit, so the way ends once both have been sent.
      await whenSent()
    },
    [...before, honey, secret],
  ],
  'pasted rows': [
    ({ run, many, named }) => run('CREATE_LIST_ENTRIES_BULK', many, { entries: [honey, secret].map(named) }),
    [...before, honey, secret],
  ],
  duplicate: [
    ({ run, many, first }) => run('COPY_LIST_ENTRIES', many, { listEntryUuids: [first.uuid] }),
    [...before, plants],
  ],
  'copied elsewhere': [context => bring(context, false), before],
  moved: [context => bring(context, true), [walls]],
  'next date': [
    async ({ run, many, one, first, field, stages }) => {
      // Weekly, so after 3 March the next date is 10 March, still within the range that the
      // calendar reads.
      const rule = { frequency: 'weekly', interval: 1, type: 'task', timezone: 'Europe/Berlin' }
      const repeated = { elementId: field('dueDate').id, entryId: first.id as number, rule }
      // The rule has to exist before the stage changes, because that change is what brings the
      // next task. In the end there are two Plants beside Walls.
      await run('CREATE_RECURRENCE_RULE', many, repeated)
      await run('UPDATE_LIST_ENTRY', one, toValue(`${field('stage').uuid}_categories`, [stages[2]]))
    },
    [...before, plants],
  ],
  automation: [
    async ({ ask, run, way, listId, garden, field, jonas }) => {
      // The keys are the names by which field() finds the elements, as the step below uses them.
      const values = {
        title: { type: 'textfield-element-value', text: constant(`${way}: Honey`), textType: constant('plain') },
        assignments: { type: 'persons-element-value', persons: constant([jonas.userId]) },
        dueDate: { type: 'date-element-value', date: constant('2131-03-03'), hasTime: constant(false) },
      }
      const elementValues = Object.entries(values).map(([role, value]) => ({
        elementUUID: constant(field(role).uuid),
        value,
      }))
      // Stays in place for the rest of the test: a later way that makes an entry in Garden would
      // set it off again and add another Honey.
      await ask(
        'POST organizations/:organizationId/automations/:automationUUID',
        { name: 'New', trigger: whenCreatedIn(garden.id), actions: [createIn(listId, elementValues)] },
        { organizationId: (await ask('GET auth/currentuser')).organizationId as number, automationUUID: createUUID() },
      )
      // Needs no values, because it is there just to set off the automation. The Honey that comes
      // of it has no hours and no reference to Fern.
      await run('CREATE_LIST_ENTRY', { listId: garden.id, uuid: createUUID() }, {})
    },
    [...before, { name: 'Honey', isForJonas: true, isDue: true }],
  ],
  'another program': [
    ({ ask, list, named }) => ask('POST lists/:listAllId/entries', named(honey), list),
    [...before, honey],
  ],
  mail: [
    async ({ runtime, way, listId }) => {
      // Has to be asked for, since openGarden leaves the choice of the port to the system.
      const port = await mailReceiver(runtime)?.getPort()
      // Sends in plain text, even if the receiver offers encryption.
      const transport = createTransport({ host: '127.0.0.1', port, ignoreTLS: true })
      onTestFinished(() => transport.close())
      const domains = { development: 'lists.example.org' }
      // Hash and domain have to match those set in openGarden. The address also names who writes
      // and who gets the task.
      const to = buildListEmailAddress({ creator: 'mara', assignee: 'jonas', listId, hash: 'h4sh', domains })
      // Becomes the due date through the settings for mails, as the subject becomes the title. A
      // mail brings no hours, so this task adds 0 to the sums.
      const date = new Date('2131-03-03T09:00Z')
      await transport.sendMail({ from: 'lena@hofer.example', to, subject: `${way}: Honey`, text: 'Ten', date })
    },
    [...before, { name: 'Honey', isForJonas: true, isDue: true }],
  ],
  changed: [({ change }) => change(), [roses, walls]],
  assigned: [
    ({ assign, other, jonas }) => assign(other.uuid, [jonas.userId]),
    [plants, { ...walls, isForJonas: true }],
  ],
  'no longer assigned': [({ assign, one }) => assign(one.uuid, []), [{ ...plants, isForJonas: false }, walls]],
  'without a date': [
    ({ run, one, field }) => run('UPDATE_LIST_ENTRY', one, toValue(`${field('dueDate').uuid}_date`, null)),
    [{ ...plants, isDue: false }, walls],
  ],
  'several changed': [({ changeBoth }) => changeBoth(), before.map(task => ({ ...task, hours: 9 }))],
  archived: [({ run, one }) => run('DEPRECATE_LIST_ENTRY', one, {}), [walls]],
  'several archived': [({ run, many, both }) => run('DEPRECATE_LIST_ENTRIES', many, both), []],
  restored: [
    async ({ run, one }) => {
      // Archived first, so that there is something to restore; afterwards both tasks have to be as
      // they were.
      await run('DEPRECATE_LIST_ENTRY', one, {})
      await run('RESTORE_LIST_ENTRY', one, {})
    },
    before,
  ],
  'several restored': [
    async ({ run, many, both }) => {
      // The same for both tasks at once, each step as one action.
      await run('DEPRECATE_LIST_ENTRIES', many, both)
      await run('RESTORE_LIST_ENTRIES', many, both)
    },
    before,
  ],
  deleted: [
    async ({ run, one }) => {
      // Archived before it is deleted. Unlike the archived ones, this task is not listed in
      // archived, so the sum on Fern must no longer count its 3 hours.
      await run('DEPRECATE_LIST_ENTRY', one, {})
      await run('DELETE_LIST_ENTRY', one, {})
    },
    [walls],
  ],
  'new, undone': [async ({ create }) => (await create())(), before],
  'new, redone': [async ({ create }) => (await (await create())())(), [...before, honey]],
  'changed, undone': [async ({ change }) => (await change())(), before],
  'changed, redone': [async ({ change }) => (await (await change())())(), [roses, walls]],
  'several changed, undone': [async ({ changeBoth }) => (await changeBoth())(), before],
  'archived, undone': [async ({ run, one }) => (await run('DEPRECATE_LIST_ENTRY', one, {}))(), before],
}
