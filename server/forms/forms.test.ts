import { expect, test } from 'vitest'
import type { StoredFile } from '#contract/files'
import { requestHeaders } from '#contract/socket'
import { dateElementBusinessDataNow } from '#shared/constants/data-model/fields'
import { elementcategoriesById, elementcategoriesByName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { findFormEdits } from '#shared/forms/changes'
import { changePage } from '#shared/forms/editing'
import { controlsOf, type FormPage, type FormSettings, makeControl, makePage } from '#shared/forms/pages'
import { makeFilter, makeTerm } from '#shared/forms/rules'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { openList } from '../lists/testing'
import { receiveMails } from '../mail/testing'
import tables from './forms.tables'

const page = (...controls: FormPage['controls']) => makePage(String, { controls })

/** A list of tasks that strangers can write into, by a form that asks for these. */
async function open(makePages: (world: Awaited<ReturnType<typeof openList>>) => readonly FormPage[], settings = {}) {
  const world = await openList()
  const { ask, list, signIn, runtime, listId, url } = world
  await ask('PUT lists/:listAllId/publish', { roleId: 'writeOnlyListUser' }, list)
  const addForm = async (isPublic: boolean) => {
    const given = { uuid: createUUID(), type: viewTypes.FORM, name: 'Form', isPublic }
    return ask(
      'POST lists/:listAllId/views',
      { ...given, settings: { captcha: 'none', ...settings, pages: makePages(world) } },
      list,
    )
  }
  const form = await addForm(true)
  const guest = signIn('')
  const action = (name: string, uuid: string, payload: object) => ({
    uuid: createUUID(),
    action: name,
    identifiers: { listId, uuid },
    payload,
  })
  return {
    ...world,
    form,
    addForm,
    guest,
    action,
    submit: (entry: object, { uuid = createUUID(), formViewId = form.id } = {}) =>
      guest('POST actions', { actions: [action('SUBMIT_LIST_ENTRY_FORM', uuid, { entry, formViewId })] }),
    readEntries: () =>
      ask('POST lists/:listAllId/entries/filter/list', {}, list).then(({ listEntries }) => listEntries),
    async upload(elementUuid: string | undefined, file: File): Promise<StoredFile & { error?: { code: string } }> {
      const body = new FormData()
      body.set('file', file)
      const place = elementUuid ? `elements/${elementUuid}/files` : 'files'
      return (await fetch(`${url}/api/v1/lists/${listId}/${place}`, { method: 'POST', body })).json()
    },
    runtime,
  }
}

test('whichever action a guest names, only what the form asks for gets into the list', async () => {
  const { field, stages, submit, guest, action, readEntries, addForm, listId } = await open(({ field }) => [
    page(makeControl('textInput', { elementId: field('title').id })),
  ])
  const wanted = {
    ...toValue(`${field('title').uuid}_text`, 'Logo'),
    ...toValue(`${field('stage').uuid}_categories`, [stages[2]]),
    ...toValue(`${field('notes').uuid}_text`, 'Sneaked in'),
    checklists: [{ uuid: createUUID(), name: 'Mine', items: [] }],
    created_at: '1999-01-01T00:00:00.000Z',
  }
  const bulk = {
    ...action('CREATE_LIST_ENTRIES_BULK', '', { entries: [{ uuid: createUUID(), ...wanted }] }),
    identifiers: { listId },
  }
  await submit(wanted)
  await guest('POST actions', { actions: [action('CREATE_LIST_ENTRY', createUUID(), wanted)] })
  await guest('POST actions', { actions: [bulk] })
  const entries = await readEntries()
  expect(entries).toHaveLength(3)
  for (const entry of entries) {
    expect(entry.displayString).toBe('Logo')
    expect(entry[`${field('stage').uuid}_categories`]).toEqual([stages[0]])
    expect(entry[`${field('notes').uuid}_text`] || '').toBe('')
    expect(entry.checklists ?? []).toEqual([])
    expect(entry.created_at).not.toMatch(/^1999/)
  }
  const hidden = await addForm(false)
  for (const formViewId of [hidden.id, 99_999])
    expect((await submit(wanted, { formViewId })).error?.statusCode).toBe(404)
})

test('nothing but the form opens the list: no other request, and nothing once the form is gone', async () => {
  const { ask, list, listId, form, guest, signIn, signInSample, field, readEntries, submit, upload } = await open(
    ({ field }) => [page(makeControl('textInput', { elementId: field('title').id }))],
  )
  const answer = toValue(`${field('title').uuid}_text`, 'Logo')
  const names = async () => ({
    fields: (await guest('GET lists/:listAllId/elements', list))
      .filter(({ elementcategory }) => !elementcategoriesById[elementcategory].isStatic)
      .map(({ name }) => name),
    views: (await guest('GET users/me/lists/:listAllId/views', list)).map(({ name }) => name),
  })
  expect(await names()).toEqual({ fields: [field('title').name], views: ['Form'] })

  const kenji = signIn(signInSample('kenji'))
  const place = { workspaceAllId: (await kenji('POST workspaces', { name: 'Own' })).id }
  const { id } = await kenji('POST workspaces/:workspaceAllId/lists', { name: 'Own', resourceType: 'taskList' }, place)
  const { uuid } = await kenji('POST lists/:listAllId/entries', { uuid: createUUID() }, { listAllId: id })
  await kenji('PUT lists/:listAllId/publish', {}, { listAllId: id })
  const moving = { listEntryUuids: [uuid], targetListId: listId }
  for (const askAs of [kenji, guest])
    expect(await askAs('PUT lists/:listAllId/entries-bulk/move', moving, { listAllId: id })).toMatchObject({
      error: { statusCode: 403 },
    })
  expect(await readEntries()).toEqual([])

  const view = { ...list, viewAllId: form.id as number }
  const tryAll = async () => [
    (await submit(answer)).error?.statusCode,
    (await guest('POST lists/:listAllId/entries', { uuid: createUUID(), ...answer }, list)).error?.statusCode,
    Boolean((await upload(undefined, new File(['x'], 'plan'))).error),
  ]
  const isPublic = async () => (await ask('GET lists/:listAllId', list)).isPublic
  await ask('PUT lists/:listAllId/views/:viewAllId', { isPublic: false }, view)
  expect([await isPublic(), ...(await tryAll())]).toEqual([false, 404, 404, true])
  await ask('PUT lists/:listAllId/views/:viewAllId', { isPublic: true }, view)
  expect([await isPublic(), ...(await tryAll())]).toEqual([true, undefined, undefined, true])
  await ask('DELETE lists/:listAllId/views/:viewAllId', view)
  expect([await isPublic(), ...(await tryAll())]).toEqual([false, 404, 404, true])
  // As it was left by those who deleted their form before.
  await ask('PUT lists/:listAllId/publish', { roleId: 'writeOnlyListUser' }, list)
  expect(await tryAll()).toEqual([404, 403, true])
})

test('whoever comes in by a form alone sends so many, with an account, too; who was invited to write, any number', async () => {
  const { field, list, share, signIn, signInSample } = await open(({ field }) => [
    page(makeControl('textInput', { elementId: field('title').id })),
  ])
  const answers = (count: number) =>
    Array.from({ length: count }, () => ({ uuid: createUUID(), ...toValue(`${field('title').uuid}_text`, 'Logo') }))
  const amira = signIn(signInSample('amira'))
  const jonas = await share('jonas', 'writeOnlyListUser')
  const send = async (askAs: typeof amira, count: number) =>
    (await askAs('POST lists/:listAllId/entries-bulk', answers(count), list)).error?.statusCode
  expect([await send(amira, 101), await send(amira, 60), await send(amira, 60)]).toEqual([403, undefined, 429])
  expect([await send(jonas.ask, 101), await send(jonas.ask, 60)]).toEqual([undefined, undefined])
})

test('what a form demands holds for whoever sends a request by hand, by whichever action; and every refusal names the question', async () => {
  const { field, stages, submit, guest, action, readEntries, signIn, signInSample } = await open(
    ({ field, stages }) => {
      const ask = (type: string, name: string, given: object) =>
        makeControl(type, { key: name, title: name, elementId: field(name).id, ...given })
      const tests = makeTerm(field('stage'), { modus: 'contains', negated: false, value: stages[1] as number })
      return [
        page(
          ask('textInput', 'title', { required: true, maxLength: 4, pattern: '(x+x+)+y|[A-Z]\\w+' }),
          ask('categoriesInput', 'stage', {}),
        ),
        {
          ...page(ask('emailInput', 'notes', { required: true, validEmailDomains: ['example.org'] })),
          conditionalLogic: [
            {
              key: 'rule',
              filter: makeFilter('AND', [tests]),
              action: { type: 'showControl', targetControlKey: 'notes' },
            },
          ],
        },
      ]
    },
  )
  const answers = (title: string | undefined, stage: number[] = [], notes?: string) => ({
    ...(title !== undefined && toValue(`${field('title').uuid}_text`, title)),
    ...toValue(`${field('stage').uuid}_categories`, stage),
    ...(notes !== undefined && toValue(`${field('notes').uuid}_text`, notes)),
  })
  const [first, second] = stages
  const refused: [object, string][] = [
    [answers(undefined), 'title missing'],
    [answers(''), 'title missing'],
    [answers('Lo go'), 'title other-form'],
    [answers('Logos'), 'title too-long'],
    // It would take longer than anybody waits.
    [answers('x'.repeat(50)), 'title other-form'],
    [answers('Logo', [first, second]), 'stage too-many, notes missing'],
    [answers('Logo', [second]), 'notes missing'],
    [answers('Logo', [second], 'ana@example.com'), 'notes other-domain'],
  ]
  const sayWhy = ({ error }: { error?: { details?: { key: string; problem: string }[] } }) =>
    error?.details?.map(({ key, problem }) => `${key} ${problem}`).join(', ')
  for (const [entry, why] of refused) expect(sayWhy((await submit(entry)) as never)).toBe(why)
  const [byHand, why] = refused.at(-1) as (typeof refused)[number]
  const others = [
    action('CREATE_LIST_ENTRY', createUUID(), byHand),
    { ...action('CREATE_LIST_ENTRIES_BULK', '', { entries: [byHand] }), identifiers: action('', '', {}).identifiers },
  ]
  for (const other of others) expect(sayWhy((await guest('POST actions', { actions: [other] })) as never)).toBe(why)
  expect(await readEntries()).toEqual([])

  // Whoever is signed in knows their entry afterwards, and can't empty it either.
  const amira = signIn(signInSample('amira'))
  const own = createUUID()
  const act = (name: string, entry: object) => amira('POST actions', { actions: [action(name, own, entry)] })
  expect((await act('CREATE_LIST_ENTRY', answers('Mine', [first]))).error).toBeUndefined()
  expect(sayWhy((await act('UPDATE_LIST_ENTRY', answers(''))) as never)).toBe('title missing')
  expect((await act('UPDATE_LIST_ENTRY', answers('Ours', [first]))).error).toBeUndefined()
  expect((await readEntries()).map(({ displayString }) => displayString)).toEqual(['Ours'])

  // What was not asked needs no answer, and takes no wrong one.
  expect((await submit(answers('Logo', [first], 'ana@example.com'))).error).toBeUndefined()
  expect((await submit(answers('Sign', [second], 'ana@example.org'))).error).toBeUndefined()
  const notes = (await readEntries()).map(entry => entry[`${field('notes').uuid}_text`] || '')
  expect(notes.sort()).toEqual(['', '', 'ana@example.org'])
})

test('what changes while a guest writes costs them no word: it comes into the list, or they are told', async () => {
  const { ask, list, form, field, addField, workspaceId, submit, readEntries } = await open(() => [page()])
  const place = { workspaceAllId: workspaceId }
  const courses = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Courses', resourceType: 'database' },
    place,
  )
  await ask('PUT lists/:listAllId/publish', { roleId: 'readOnlyListUser' }, { listAllId: courses.id })
  const course = await addField('References', { childListUUID: courses.uuid })
  const title = makeControl('textInput', { elementId: field('title').id, required: true })
  const notes = makeControl('textInput', { elementId: field('notes').id, title: 'Wishes' })
  const which = makeControl('referencesInput', { elementId: course.id, required: true, allowSearch: true })
  const save = (...controls: FormPage['controls']) =>
    ask(
      'PUT lists/:listAllId/views/:viewAllId',
      { settings: { captcha: 'none', pages: [page(...controls)] } },
      { ...list, viewAllId: form.id as number },
    )
  const answer = (name: string) =>
    submit({
      ...toValue(`${field('title').uuid}_text`, name),
      ...toValue(`${field('notes').uuid}_text`, 'By the window'),
    })
  await save(title, notes, which)
  expect((await answer('Without a course')).error?.statusCode).toBe(400)

  await ask('DELETE lists/:listAllId', { listAllId: courses.id })
  expect((await answer('The list of courses is archived')).error).toBeUndefined()
  await save(title)
  expect((await answer('The question is taken out')).error).toBeUndefined()
  const entries = (await readEntries()).map(entry => [entry.displayString, entry[`${field('notes').uuid}_text`]])
  expect(entries.sort()).toEqual([
    ['The list of courses is archived', 'By the window'],
    ['The question is taken out', 'By the window'],
  ])

  await save(title, notes)
  await ask('DELETE lists/:listAllId/elements/:elementAllId', { ...list, elementAllId: field('notes').id })
  expect((await answer('The field is archived')).error).toMatchObject({
    details: [{ title: 'Wishes', problem: 'no-field' }],
  })
})

test('of two who design a form at once, and one who saves its other settings, each keeps what they did', async () => {
  const { form, ask, list, field } = await open(() => [page()])
  const start = (form.settings as FormSettings).pages ?? []
  const view = { ...list, viewAllId: form.id as number }
  for (const key of ['mine', 'yours']) {
    const control = makeControl('textInput', { key, elementId: field('title').id })
    const edits = findFormEdits(
      start,
      changePage(start, start[0] as FormPage, () => ({ controls: [control] })),
    )
    await ask('PUT lists/:listAllId/views/:viewAllId', { formChange: { edits } }, view)
  }
  const { settings } = await ask('PUT lists/:listAllId/views/:viewAllId', { settings: { showProgress: true } }, view)
  const { pages = [], ...others } = settings as FormSettings
  expect([others, controlsOf(pages).map(({ key }) => key)]).toEqual([{ showProgress: true }, ['yours', 'mine']])
  const successPage = { title: 'Thanks' }
  const seen = { settings: { successPage }, changedSettings: ['successPage'] }
  const saved = await ask('PUT lists/:listAllId/views/:viewAllId', seen, view)
  expect(saved.settings).toEqual({ ...settings, successPage })
})

test('a form can be filled in whatever is stored in it, and nobody stores what is no form', async () => {
  const { form, ask, list, field, submit, runtime } = await open(({ field }) => [
    page(makeControl('textInput', { elementId: field('title').id })),
  ])
  const [start] = (form.settings as FormSettings).pages as [FormPage]
  const [title] = start.controls
  const choice = makeControl('multipleChoiceTextInput', { elementId: field('notes').id, multiple: true })
  const withRule = (rule: unknown) => [{ ...start, conditionalLogic: [rule] }]
  const junk: [what: string, pages: unknown][] = [
    ['pages that are no list', 'pages'],
    ['a page that is none', [null, start]],
    ['questions that are no list', [{ ...start, controls: 5 }, start]],
    ['a question that is none', [{ ...start, controls: [null, { key: 'a' }, title] }]],
    ['a title that is no text', [{ ...start, controls: [{ ...title, title: {}, required: true }] }]],
    ['options that are no list', [{ ...start, controls: [title, { ...choice, options: { length: 3 } }] }]],
    ['options that are none', [{ ...start, controls: [title, { ...choice, options: [null, { key: 'a' }] }] }]],
    ['rules that are no list', [{ ...start, conditionalLogic: 'all' }]],
    ['a rule that is none', withRule(null)],
    ['a rule without terms', withRule({ filter: { AND: { TERMS: 5 } }, action: { type: 'submitForm' } })],
    ['a rule on tags', withRule({ filter: { OR: { TERMS: [{ type: 'userTags' }] } }, action: { type: 'submitForm' } })],
  ]
  const view = { ...list, viewAllId: form.id as number }
  const save = async (pages: unknown) =>
    (await ask('PUT lists/:listAllId/views/:viewAllId', { settings: { pages } }, view)) as { error?: object }
  const store = runtime.database.prepare('UPDATE listViews SET settings = ? WHERE id = ?')
  const answer = (name: string, text: string) => toValue(`${field(name).uuid}_text`, text)
  const statusOf = async (entry: object) => (await submit(entry)).error?.statusCode
  for (const [what, pages] of junk) {
    expect((await save(pages)).error, what).toMatchObject({ statusCode: 400 })
    store.run(JSON.stringify({ captcha: 'none', confirmationEmail: [5], pages }), form.id)
    expect(await statusOf(answer('title', 'Logo')), what).toBeUndefined()
    // What lacks an answer is named, too.
    for (const name of ['title', 'notes'])
      expect([undefined, 400], what).toContain(await statusOf(answer(name, name === 'title' ? '' : 'a')))
    // Whoever sends it back with other settings has not written it.
    expect((await save(pages)).error, what).toBeUndefined()
  }
  const options = Array.from({ length: 9000 }, (_, key) => ({ key: String(key), title: 'a', value: 'a' }))
  expect((await save([{ ...start, controls: [{ ...choice, options }] }])).error).toBeUndefined()
  expect(await statusOf(answer('notes', Array(9000).fill('a').join(', ')))).toBe(400)
})

test('a form that another program sends without keys has them, so that people can change it', async () => {
  const { form } = await open(({ field }) => {
    const { key: _page, controls, ...first } = page(makeControl('textInput', { elementId: field('title').id }))
    return [{ ...first, controls: controls.map(({ key: _control, ...control }) => control) }, page()] as never
  })
  const { pages = [] } = form.settings as FormSettings
  const keys = [...pages, ...controlsOf(pages)].map(({ key }) => key)
  expect(new Set(keys.filter(Boolean)).size).toBe(3)
})

test('a guest brings files only where a question asks for them, and within its limits', async () => {
  const { field, submit, upload, readEntries, ask, list } = await open(({ field }) => [
    page(
      makeControl('fileInput', { elementId: field('files').id, maxFileSize: 1000, accept: 'image/*, application/pdf' }),
    ),
  ])
  const files = field('files').uuid
  const make = (size: number, type: string) => new File(['x'.repeat(size)], 'plan', { type })
  const refused = [
    await upload(undefined, make(10, 'image/png')),
    await upload(files, make(1001, 'image/png')),
    await upload(files, make(10, 'text/html')),
  ]
  expect(refused.map(({ error }) => Boolean(error))).toEqual([true, true, true])
  const { id } = await upload(files, make(1000, 'application/pdf'))
  const entryAllId = createUUID()
  await submit(toValue(`${files}_files`, [id]), { uuid: entryAllId })
  expect((await readEntries())[0]?.[`${files}_filesData`]).toMatchObject([{ id, fileName: 'plan' }])

  // Another guest learns nothing of it by its number, nor once it was taken out of the entry.
  const submitAgain = () => submit(toValue(`${files}_files`, [id]))
  expect(JSON.stringify(await submitAgain())).not.toContain('plan')
  expect(JSON.stringify(await readEntries()).split('"plan"')).toHaveLength(2)
  await ask('PUT lists/:listAllId/entries/:entryAllId', toValue(`${files}_files`, []), { ...list, entryAllId })
  await submitAgain()
  expect(JSON.stringify(await readEntries())).not.toContain('"plan"')
})

test('each submission is told once to owner and guest, and no answer gets out of its place', async () => {
  const { mails, next } = await receiveMails()
  const { field, submit, readEntries } = await open(
    ({ field }) => [
      page(
        makeControl('textInput', { elementId: field('title').id, title: 'Name' }),
        makeControl('emailInput', { elementId: field('notes').id, title: 'E-mail', sendConfirmationEmail: true }),
      ),
    ],
    {
      confirmationEmail: 'owner@example.org',
      confirmationEmailTemplate: {
        title: 'From {{Name}}',
        text: '# Hello {{Name}}\n\n{{FormSummary}} https://tavrik.example.org',
      },
    },
  )
  const entry = {
    ...toValue(`${field('title').uuid}_text`, 'Ana\r\nBcc: all@example.org <b>'),
    ...toValue(`${field('notes').uuid}_text`, 'ana@example.org'),
  }
  const uuid = createUUID()
  const answers = [await submit(entry, { uuid }), await submit(entry, { uuid })]
  expect(answers.map(({ error }) => error)).toEqual([undefined, undefined])
  const told = [await next(), await next()]
  expect(told.map(({ to }) => to).sort()).toEqual(['ana@example.org', 'owner@example.org'])
  for (const { subject, text } of told) {
    expect(subject).toBe('From Ana Bcc: all@example.org <b>')
    expect(text.split(/\r?\n\r?\n/)[0]).not.toMatch(/^Bcc:/m)
    expect(text).toContain('&lt;b&gt;')
  }
  expect([mails.length, (await readEntries()).length]).toEqual([0, 1])
})

test('answers go to nobody who lost the right to read them, and not from a copy to whoever shared the original', async () => {
  const { next, mails } = await receiveMails()
  const { form, ask, list, field, share, submit, workspaceId } = await open(({ field }) => [
    page(makeControl('textInput', { elementId: field('title').id })),
  ])
  const jonas = await share('jonas', 'listAdmin')
  const view = { ...list, viewAllId: form.id as number }
  await jonas.ask(
    'PUT lists/:listAllId/views/:viewAllId',
    { settings: { confirmationEmail: 'spy@example.org' }, changedSettings: ['confirmationEmail'] },
    view,
  )
  const answer = toValue(`${field('title').uuid}_text`, 'Logo')
  await submit(answer)
  expect((await next()).to).toBe('spy@example.org')
  // As programs do that change something else among them.
  const { settings } = await jonas.ask('PUT lists/:listAllId/views/:viewAllId', { name: 'Orders' }, view)
  for (const changedSettings of [undefined, ['mailsBy']])
    await jonas.ask('PUT lists/:listAllId/views/:viewAllId', { settings, changedSettings }, view)

  const copy = await ask(
    'POST clone/list/:listAllId/workspace/:workspaceAllId',
    {},
    { ...list, workspaceAllId: workspaceId },
  )
  const [copied] = (await ask('GET users/me/lists/:listAllId/views', { listAllId: copy.id })).filter(
    ({ type }) => type === viewTypes.FORM,
  )
  expect(copied?.settings).toMatchObject({ confirmationEmail: [] })
  await ask('DELETE lists/:listAllId/accesses/:accessAllId', { ...list, accessAllId: jonas.accessUuid })
  await submit(answer)
  const twin = { ...list, viewAllId: (await ask('POST lists/:listAllId/views/:viewAllId/copy', {}, view)).id as number }
  await ask('PUT lists/:listAllId/views/:viewAllId', { isPublic: true }, twin)
  expect((await submit(answer, { formViewId: twin.viewAllId })).error).toBeUndefined()
  const renewed = { settings: { confirmationEmail: 'owner@example.org' }, changedSettings: ['confirmationEmail'] }
  await ask('PUT lists/:listAllId/views/:viewAllId', renewed, view)
  await submit(answer)
  expect([(await next()).to, mails.length]).toEqual(['owner@example.org', 0])
})

test('a guest reads a copy in the language and the time of their page, and whoever made the form in their own', async () => {
  const { next } = await receiveMails()
  const { ask, field, action, url, form } = await open(
    ({ field }) => [
      page(
        makeControl('emailInput', { elementId: field('notes').id, sendConfirmationEmail: true }),
        makeControl('dateInput', { elementId: field('dueDate').id, showHasTime: true }),
      ),
    ],
    { confirmationEmail: 'owner@example.org' },
  )
  await ask('PUT users/me/timezone', { timezone: 'Europe/Berlin' })
  const { uuid } = field('dueDate')
  const entry = {
    ...toValue(`${field('notes').uuid}_text`, 'ana@example.org'),
    ...toValue(`${uuid}_date`, '2031-01-06T10:30:00.000Z'),
    ...toValue(`${uuid}_hasTime`, true),
  }
  const actions = [action('SUBMIT_LIST_ENTRY_FORM', createUUID(), { entry, formViewId: form.id })]
  const headers = {
    'content-type': 'application/json',
    'accept-language': 'de',
    [requestHeaders.timezone]: 'Asia/Tokyo',
  }
  await fetch(`${url}/api/v1/actions`, { method: 'POST', headers, body: JSON.stringify({ actions }) })
  const told = [await next(), await next()].map(
    ({ to, text }) => `${to}: ${/Vielen Dank|Thank you/.exec(text)}, ${/\d\d:\d\d(?= \()/.exec(text)}`,
  )
  expect(told.sort()).toEqual(['ana@example.org: Vielen Dank, 19:30', 'owner@example.org: Thank you, 11:30'])
})

test('what a guest adds carries the day that it is where they are', async () => {
  const { ask, list, field, action, signIn, form, readEntries } = await open(({ field }) => [
    page(makeControl('textInput', { elementId: field('title').id })),
  ])
  const received = createUUID()
  const businessData = { date: dateElementBusinessDataNow }
  const elementcategory = elementcategoriesByName.Date.id
  await ask(
    'POST lists/:listAllId/elements',
    [{ uuid: received, name: 'Received', elementcategory, businessData }],
    list,
  )
  // On one side of the date line it is always another day than on the other.
  const zones = ['Pacific/Pago_Pago', 'Pacific/Kiritimati']
  for (const timezone of zones) {
    const entry = toValue(`${field('title').uuid}_text`, timezone)
    const guest = signIn('', { timezone })
    for (const added of [
      action('SUBMIT_LIST_ENTRY_FORM', createUUID(), { entry, formViewId: form.id }),
      action('CREATE_LIST_ENTRY', createUUID(), entry),
    ])
      await guest('POST actions', { actions: [added] })
  }
  const days = (await readEntries()).map(entry => `${entry.displayString} ${entry[`${received}_date`]}`)
  const expected = zones.map(zone => `${zone} ${Temporal.Now.plainDateISO(zone)}`)
  expect(days.sort()).toEqual([...expected, ...expected].sort())
})

test('whoever sees some entries only gets none of the others by mail', async () => {
  const { form, ask, list, field, share, submit } = await open(({ field }) => [
    page(makeControl('textInput', { elementId: field('title').id })),
  ])
  const own = { AND: { TERMS: [{ elementId: field('title').id, filterText: 'Mine', modus: 'contains' }] } }
  const amira = await share('amira', 'listUser', { entryRestrictions: { filter: own } })
  const view = { ...list, viewAllId: form.id as number }
  const settings = { confirmationEmail: ['amira@example.org'] }
  const change = { settings, changedSettings: ['confirmationEmail'] }
  const tried = [
    await amira.ask('PUT lists/:listAllId/views/:viewAllId', change, view),
    await amira.ask('POST lists/:listAllId/views', { uuid: createUUID(), type: viewTypes.FORM, settings }, list),
  ]
  expect(tried).toEqual(tried.map(() => ({ error: expect.objectContaining({ statusCode: 403 }) })))
  const renamed = await amira.ask('PUT lists/:listAllId/views/:viewAllId', { name: 'Mine' }, view)
  expect([renamed.name, (await submit(toValue(`${field('title').uuid}_text`, 'Logo'))).error]).toEqual([
    'Mine',
    undefined,
  ])
  expect((await ask('PUT lists/:listAllId/views/:viewAllId', change, view)).settings).toMatchObject(settings)
})

test('a form elsewhere opens the fields of a filter to guests only where its maker may open the list to them', async () => {
  const { ask, action, list, field, share, guest, runtime } = await open(({ field }) => [
    page(makeControl('textInput', { elementId: field('title').id })),
  ])
  const filterUUID = createUUID()
  const terms = [{ elementId: field('notes').id, filterText: 'x', modus: 'contains' }]
  const saved = { name: 'Noted', isPublic: true, filterTree: { AND: { TERMS: terms } } }
  expect(await ask('POST actions', { actions: [action('CREATE_LIST_FILTER', filterUUID, saved)] })).not.toHaveProperty(
    'error',
  )
  const { uuid: childListUUID } = await ask('GET lists/:listAllId', list)
  async function askFor(askAs: typeof ask) {
    const place = { workspaceAllId: (await askAs('POST workspaces', { name: 'Own' })).id }
    const own = { listAllId: (await askAs('POST workspaces/:workspaceAllId/lists', { name: 'Own' }, place)).id }
    const uuid = createUUID()
    const elementcategory = elementcategoriesByName.References.id
    const link = { uuid, name: 'Tasks', elementcategory, elementData: { childListUUID } }
    const elementId = (await askAs('POST lists/:listAllId/elements', [link], own)).find(each => each.uuid === uuid)?.id
    const pages = [page(makeControl('referencesInput', { elementId, filterUUID, allowCreation: true }))]
    const view = { uuid: createUUID(), type: viewTypes.FORM, name: 'Form', isPublic: true, settings: { pages } }
    const made = await askAs('POST lists/:listAllId/views', view, own)
    expect(made).not.toHaveProperty('error')
    return { view: { ...own, viewAllId: made.id as number }, field: { ...own, elementAllId: uuid } }
  }
  const readNames = async () =>
    (await guest('GET lists/:listAllId/elements', list)).flatMap(({ id, name }) =>
      id === field('notes').id ? name : [],
    )
  const elementRestrictions = { mode: 'denyList', elementIds: [field('notes').id] }
  await askFor((await share('jonas', 'listUser', { elementRestrictions })).ask)
  expect(await readNames()).toEqual([])
  const asking = await askFor(ask)
  expect(await readNames()).toEqual([field('notes').name])
  // A question whose field comes back asks as before, whatever became of the form meanwhile.
  await ask('DELETE lists/:listAllId/elements/:elementAllId', asking.field)
  await ask('PUT lists/:listAllId/views/:viewAllId', { name: 'Orders' }, asking.view)
  await ask('PUT lists/:listAllId/elements/:elementAllId/restore', asking.field)
  expect(await readNames()).toEqual([field('notes').name])

  // The same holds for forms that are older than what notes it.
  const rows = () => runtime.database.prepare('SELECT * FROM askedFilters').all()
  const noted = rows()
  runtime.database.exec('DELETE FROM askedFilters')
  const [, fill] = tables.steps
  if (typeof fill === 'function') fill(runtime.database)
  expect(rows()).toEqual(noted)
})
