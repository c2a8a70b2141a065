/** Makes the sample workspaces for somebody, by the actions that people use. */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import sharp from 'sharp'
import type { NewEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { User } from '#contract/users'
import { toISODateString } from '#shared/dates/days'
import { dayLength, getZone } from '#shared/dates/zones'
import { getLanguageForTag } from '#shared/formats/languages'
import { createUUID } from '#shared/utils/random'
import { readAccount } from '../accounts/people'
import { makeSample } from '../accounts/samples'
import { openHolding } from '../files/holds'
import { pathOf } from '../files/receive'
import { addFile } from '../files/records'
import { removeWaitingOf } from '../notifications/mails'
import type { AnyCall } from '../routes'
import { translatorFor } from '../texts'
import {
  type Colleague,
  cafe,
  kinds,
  parts,
  phases,
  rebrand,
  type SampleTask,
  stages,
  studio,
  suppliers,
} from './content'
import type { defineSample, SampleContext } from './define-sample'
import { faces } from './faces'
import { euros, SampleList } from './lists'
import { pictures } from './pictures'

const additions = Object.values(
  import.meta.glob<ReturnType<typeof defineSample>>('../**/*.sample.ts', { eager: true, import: 'default' }),
)

interface Drawn {
  fileName: string
  data: Buffer
}
const drawAll = (all: readonly { fileName: string; svg: string }[], width?: number): Promise<Drawn[]> =>
  Promise.all(
    all.map(async ({ fileName, svg }) => ({
      fileName,
      data: await sharp(Buffer.from(svg), { density: width ? 300 : 72 })
        .resize(width)
        .png()
        .toBuffer(),
    })),
  )

/** All of it, or nothing. The texts are in the person's language, else in that of the browser. */
export async function makeSampleWorkspaces(call: AnyCall, account: User): Promise<void> {
  const [drawn, drawnFaces] = await Promise.all([drawAll(pictures), drawAll(faces, 256)])
  const language = getLanguageForTag(account.settings?.language ?? call.request.headers.get('accept-language') ?? '')
  // Fields and views that get their names from the actions follow this, too.
  const user = { ...account, settings: { ...account.settings, language } as User['settings'] }
  const people = await call.runtime.writeAs({ ...call.caller, user })(({ act, now }) => {
    const { database } = call
    const people = {
      me: user.id,
      jonas: makeSample(database, 'jonas'),
      amira: makeSample(database, 'amira'),
      tomasz: makeSample(database, 'tomasz'),
    }
    const day = (days: number) => toISODateString({ date: Date.parse(now) + days * dayLength, timezone: user.timezone })
    const translate = translatorFor(user)
    const sample: SampleContext = { call, database, act, now, user, people, day, translate }

    const isSample = nameSampleAccount(sample)
    for (const face of drawnFaces) {
      const name = face.fileName.replace('.png', '') as Colleague
      if (name !== 'me' || isSample) giveFace(sample, people[name], face)
    }

    const clientId = makeWorkspace(sample, translate(studio.client), translate(studio.clientDescription))
    const studioId = makeWorkspace(sample, translate(studio.studio))
    const supplied = makeSuppliers(sample, studioId)
    const rebrand = makeRebrand(sample, clientId, supplied, drawn)
    const cafe = makeCafe(sample, clientId)
    const workspaces = { client: clientId, studio: studioId }
    const lists = { rebrand, cafe, suppliers: supplied.list }
    return { result: people, changes: additions.flatMap(add => add({ ...sample, workspaces, lists }) ?? []) }
  })
  // The colleagues have no mailbox, and the user sees all of it at once.
  await call.runtime.writeAs({})(() => {
    removeWaitingOf(call.database, Object.values(people))
    return { result: undefined }
  })
}

function makeWorkspace({ act, database, people }: SampleContext, name: string, description?: string): number {
  const workspaceId = act('CREATE_WORKSPACE', {}, { name, description }).id
  const roles = { jonas: 'workspaceAdmin', amira: 'workspaceUser', tomasz: 'workspaceUser' } as const
  for (const [colleague, roleId] of Object.entries(roles)) {
    const userUUID = readAccount(database, people[colleague as Colleague])?.uuid
    act('CREATE_WORKSPACE_ACCESS', { workspaceId }, { uuid: createUUID(), userUUID, roleId })
  }
  return workspaceId
}

const categoriesOf = ({ translate }: SampleContext, table: typeof kinds | typeof phases | typeof parts) =>
  Object.values(table).map(({ name, colorHex }) => ({ name: translate(name), colorHex }))
const oneOf = (sample: SampleContext, table: Parameters<typeof categoriesOf>[1]) => ({
  predefinedCategories: categoriesOf(sample, table),
  multiple: false,
})
const placeIn = (table: object, key: string) => Object.keys(table).indexOf(key)

/** Between open and done there is a stage for what somebody else has to look at. */
function addReview({ translate }: SampleContext, list: SampleList): void {
  const [todo, doing, done] = list.field('stage').elementData?.predefinedCategories ?? []
  const review = { name: translate('SAMPLES.IN_REVIEW'), colorHex: '#ffb900' }
  list.change('stage', {
    elementData: { ...list.field('stage').elementData, predefinedCategories: [todo, doing, review, done] },
  })
}

interface Supplied {
  list: SampleList
  listUuid: string
  uuids: readonly string[]
}
function makeSuppliers(sample: SampleContext, workspaceId: number): Supplied {
  const { translate } = sample
  const { name, itemName, itemNamePlural, records } = suppliers
  const names = { name: translate(name), itemName: translate(itemName), itemNamePlural: translate(itemNamePlural) }
  const listUuid = createUUID()
  const list = new SampleList(sample, {
    ...names,
    uuid: listUuid,
    workspaceId,
    resourceType: 'database',
    iconClassNames: 'ti ti-truck-delivery',
    iconColor: '#007aff',
  })
  list.add('kind', 'SAMPLES.KIND', 'Categories', oneOf(sample, kinds))
  list.add('link', 'SAMPLES.WEBSITE', 'Link')
  list.add('rate', 'SAMPLES.RATE_AN_HOUR', 'Number', euros)
  list.add('contract', 'SAMPLES.CONTRACT', 'Checkbox')
  list.moveToEnd('notes')
  const uuids = records.map(createUUID)
  const entries = records.map((record, place) => ({
    uuid: uuids[place],
    ...list.values({
      title: { text: translate(record.name) },
      kind: { categories: [list.categories('kind')[placeIn(kinds, record.kind)]] },
      link: { link: record.link },
      rate: { number: record.rate },
      contract: { checked: record.contract },
      notes: { text: `<p>${translate(record.notes)}</p>`, textType: 'html' },
    }),
  }))
  list.fill(entries)
  return { list, listUuid, uuids }
}

function makeRebrand(
  sample: SampleContext,
  workspaceId: number,
  supplied: Supplied,
  drawn: readonly Drawn[],
): SampleList {
  const { translate, people, day, act, user } = sample
  const { name, description, tasks } = rebrand
  const list = new SampleList(sample, {
    name: translate(name),
    description: translate(description),
    workspaceId,
    resourceType: 'taskList',
    iconClassNames: 'ti ti-coffee',
    iconColor: '#fa8b1d',
  })
  addReview(sample, list)
  list.change('tags', {
    name: translate('SAMPLES.TYPE'),
    elementData: { ...list.field('tags').elementData, predefinedCategories: categoriesOf(sample, kinds) },
  })
  list.add('phase', 'SAMPLES.PHASE', 'Categories', oneOf(sample, phases))
  list.add('budget', 'SAMPLES.BUDGET', 'Number', euros)
  list.add('workload', 'SAMPLES.HOURS', 'Number', { format: { name: 'integer' } })
  list.add('approved', 'SAMPLES.APPROVED', 'Checkbox')
  list.add('supplier', 'SAMPLES.SUPPLIER', 'References', { childListUUID: supplied.listUuid })
  list.add('link', 'SAMPLES.LINK', 'Link')
  list.moveToEnd('notes', 'files', 'subtasks', 'dependencies')

  const uuids = tasks.map(createUUID)
  const metadata = { width: 1280, height: 640 }
  const atTime = (days: number, time: string) => {
    const zone = getZone(user.timezone)
    return new Date(zone.momentAt(Date.parse(`${day(days)}T${time}:00Z`))).toISOString()
  }
  const entries = tasks.map(
    (task, place): NewEntry => ({
      uuid: uuids[place],
      ...(task.steps && { checklists: [stepsOf(sample, task.steps)] }),
      ...list.values({
        title: { text: translate(task.title) },
        stage: { categories: [list.categories('stage')[stages.indexOf(task.stage)]] },
        assignments: { persons: task.owners.map(owner => people[owner]) },
        dueDate: task.time ? { date: atTime(task.due, task.time), hasTime: true } : { date: day(task.due) },
        tags: { categories: [list.categories('tags')[placeIn(kinds, task.kind)]] },
        phase: { categories: [list.categories('phase')[placeIn(phases, task.phase)]] },
        budget: { number: task.budget },
        workload: { number: task.hours },
        approved: { checked: task.approved ?? false },
        supplier: { references: task.supplier === undefined ? [] : [supplied.uuids[task.supplier]] },
        link: { link: task.link },
        notes: { text: task.notes && `<p>${translate(task.notes)}</p>`, textType: 'html' },
        files: {
          files:
            task.hasPictures &&
            drawn.map(picture => keepPicture(sample, picture, { listId: list.listId, metadata }).id),
        },
        subtasks: { connected: true },
        dependencies: { references: task.waitsFor?.map(other => uuids[other]) },
      }),
    }),
  )
  list.fill(entries)
  for (const [place, { subtasks }] of tasks.entries()) {
    const subentryWrappers = subtasks?.map(title => ({
      entry: { uuid: createUUID(), ...list.values({ title: { text: translate(title) } }) },
    }))
    const parent = { listId: list.listId, uuid: uuids[place] as string }
    if (subentryWrappers)
      act('CREATE_SUBENTRIES_BULK', parent, { subentryWrappers, listElementUuid: list.field('subtasks').uuid })
  }
  return list
}

const stepsOf = ({ translate }: SampleContext, steps: NonNullable<SampleTask['steps']>) => ({
  uuid: createUUID(),
  name: translate('SAMPLES.STEPS'),
  items: steps.map(({ text, checked }) => ({ text: translate(text), checked })),
})

/** People try the sample account under a name of their own studio. Somebody real has an organization already. */
function nameSampleAccount({ act, database, user }: SampleContext): boolean {
  const sample = database.prepare('SELECT organizationId FROM users WHERE id = ? AND isSample IS NOT NULL').get(user.id)
  const id = (sample as { organizationId: number } | undefined)?.organizationId
  if (id !== undefined) act('UPDATE_ORGANIZATION', { id }, { name: 'Fernhill Studio' })
  return id !== undefined
}

function giveFace(sample: SampleContext, userId: number, picture: Drawn): void {
  const { shortId } = keepPicture(sample, picture, { metadata: { width: 256, height: 256 } })
  sample.database.prepare('UPDATE users SET imageLink = ?, isImagePreferred = 1 WHERE id = ?').run(shortId, userId)
  const { database, user, now } = sample
  openHolding({ database, caller: { user }, now }).note({
    holder: 'users',
    holderId: userId,
    part: 'imageLink',
    names: [shortId],
  })
}

function keepPicture(
  { call: { runtime, database }, user, now }: SampleContext,
  { fileName, data }: Drawn,
  place: Partial<Parameters<typeof addFile>[1]>,
): StoredFile {
  const uuid = createUUID()
  const path = pathOf(runtime, uuid)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, data)
  return addFile(database, { uuid, fileName, mimetype: 'image/png', size: data.length, ...place }, user.id, now)
}

function makeCafe(sample: SampleContext, workspaceId: number): SampleList {
  const { translate, people, day } = sample
  const { name, description, steps } = cafe
  const list = new SampleList(sample, {
    name: translate(name),
    description: translate(description),
    workspaceId,
    resourceType: 'project',
    iconClassNames: 'ti ti-building-store',
    iconColor: '#439ba1',
  })
  addReview(sample, list)
  list.add('part', 'SAMPLES.PART', 'Categories', oneOf(sample, parts))
  list.change('workload', { name: translate('SAMPLES.HOURS'), elementData: { format: { name: 'integer' } } })
  const uuids = steps.map(createUUID)
  const entries = steps.map((step, place) => ({
    uuid: uuids[place],
    ...list.values({
      title: { text: translate(step.title) },
      stage: { categories: [list.categories('stage')[stages.indexOf(step.stage)]] },
      assignments: { persons: step.owners.map(owner => people[owner]) },
      dueDate: { date: day(step.from), endDate: step.to > step.from ? day(step.to) : undefined },
      subtasks: { connected: true },
      part: { categories: [list.categories('part')[placeIn(parts, step.part)]] },
      workload: { number: step.hours || undefined },
      dependencies: { references: step.waitsFor?.map(other => uuids[other]), milestone: step.isMilestone },
    }),
  }))
  list.fill(entries)
  for (const [place, [key, { name }]] of Object.entries(parts).entries()) {
    const children = steps.flatMap(({ part }, place) => (part === key ? uuids[place] : []))
    const whole = list.values({
      title: { text: translate(name) },
      part: { categories: [list.categories('part')[place]] },
      subtasks: { connected: true, references: children },
    })
    sample.act('CREATE_LIST_ENTRY', { listId: list.listId, uuid: createUUID() }, whole)
  }
  return list
}
