import { expect, test, vi } from 'vitest'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { readElements } from '../elements/elements'
import { openSite } from '../links/testing'
import { openList } from '../lists/testing'

interface Solved {
  key: string
  solution: string
}

async function open(settings: Record<string, unknown> = {}) {
  const server = await openList()
  const { runtime, listId, signIn, people, signInSample } = server
  const act = runtime.actAs({ user: people.findCaller(signInSample())?.user })
  const guest = signIn('')
  /** Answers with how its form is submitted. */
  async function publish(listId: number, settings = {}) {
    await act('PUBLISH_LIST', { id: listId }, { roleId: 'writeOnlyListUser' })
    const form = await act(
      'CREATE_LIST_VIEW',
      { listId, uuid: createUUID() },
      { type: viewTypes.FORM, isPublic: true, settings },
    )
    const title = readElements(runtime.database, listId).find(({ isPrimary }) => isPrimary)?.uuid
    return (entry = toValue(`${title}_text`, 'Ana'), formViewId = form.id) => ({
      uuid: createUUID(),
      action: 'SUBMIT_LIST_ENTRY_FORM',
      identifiers: { listId, uuid: createUUID() },
      payload: { entry, formViewId },
    })
  }
  return {
    ...server,
    act,
    guest,
    publish,
    submission: await publish(listId, settings),
    async solve(): Promise<Solved> {
      const { key } = await guest('POST captcha/challenges')
      return runtime.database.prepare('SELECT key, solution FROM captchas WHERE key = ?').get(key) as Solved
    },
    async send(actions: object[], solved?: Solved, token = '') {
      const { error } = await signIn(token, solved && { captchaKey: solved.key, captchaSolution: solved.solution })(
        'POST actions',
        { actions },
      )
      return error?.statusCode ?? 200
    },
  }
}

test('whoever takes a tilted 7 for a 1 has read the picture', async () => {
  const { guest, solve, runtime } = await open()
  const { key } = await solve()
  runtime.database.prepare("UPDATE captchas SET solution = '775245' WHERE key = ?").run(key)
  expect(await guest('POST captcha/solutions', { key, solution: '715 245' })).toBeUndefined()
})

test('a solved captcha lets one submission through, also when that fails first or comes twice', async () => {
  const { guest, solve, send, submission, signInSample } = await open()
  const solved = await solve()
  expect(await guest('POST captcha/solutions', solved)).toBeUndefined()
  const once = submission()
  expect([
    await send([once]),
    await send([once], { ...solved, solution: 'wrong' }),
    await send([once, { ...submission(), action: 'NOTHING' }], solved),
    await send([once], solved),
    await send([once], solved),
    await send([submission()], solved),
    await send([submission()], undefined, signInSample('jonas')),
  ]).toEqual([403, 403, 404, 200, 200, 403, 200])

  const next = await solve()
  expect((await Promise.all([send([submission()], next), send([submission()], next)])).sort()).toEqual([200, 403])
})

test.each(['tavrik', 'none'])('with the option %s, forms are sent one by one', async captcha => {
  const { solve, send, submission, listId } = await open({ captcha })
  const many = {
    uuid: createUUID(),
    action: 'CREATE_LIST_ENTRIES_BULK',
    identifiers: { listId },
    payload: { entries: [submission(), submission()].map(({ payload }) => ({ ...payload.entry, uuid: createUUID() })) },
  }
  const solved = await solve()
  expect([
    await send([submission(), submission()], solved),
    await send([many], solved),
    await send([submission()], solved),
  ]).toEqual([403, 403, 200])
})

test('guessing ends a challenge, on either road', async () => {
  const { guest, solve, send, submission } = await open()
  const solved = await solve()
  const wrong = { ...solved, solution: '0' }
  for (const _ of [1, 2, 3])
    expect((await guest('POST captcha/solutions', wrong)).error?.message).toMatch(/not the digits/)
  for (const _ of [4, 5]) await send([submission()], wrong)
  expect((await guest('POST captcha/solutions', solved)).error?.message).toMatch(/new one/)
  expect(await send([submission()], solved)).toBe(403)
})

test.each([
  ['tavrik', 403],
  ['recaptcha', 403],
  ['none', 200],
])('a form with the option %s answers %i without a captcha, whichever action is named', async (captcha, status) => {
  const { send, submission } = await open({ captcha })
  const roads = [submission(), { ...submission(), action: 'CREATE_LIST_ENTRY', payload: submission().payload.entry }]
  expect(await Promise.all(roads.map(action => send([action])))).toEqual([status, status])
})

test('a sub-form needs no captcha of its own, but a form that only goes along does', async () => {
  const { act, workspaceId, listId, publish, submission, send } = await open({ captcha: 'none' })
  const inner = await act('CREATE_LIST', {}, { workspaceId, name: 'Guests' })
  const uuid = createUUID()
  const elementcategory = elementcategoriesByName.References.id
  const { id: elementId } = await act(
    'CREATE_LIST_ELEMENT',
    { listId, uuid },
    { name: 'Guests', elementcategory, elementData: { childListUUID: inner.uuid } },
  )
  const pages = [{ controls: [{ type: 'referencesInput', elementId }] }]
  const referring = await publish(listId, { captcha: 'none', pages })
  const subForm = (await publish(inner.id))()
  expect(await send([subForm, submission()])).toBe(403)
  expect(await send([subForm, referring(toValue(`${uuid}_references`, [subForm.identifiers.uuid]))])).toBe(200)
})

test('the outside provider is asked about its tokens', async () => {
  const verdicts: Record<string, object> = {
    'secret=ours&response=person': { success: true, score: 0.9 },
    'secret=ours&response=robot': { success: true, score: 0.1 },
  }
  vi.stubEnv(
    'TAVRIK_CAPTCHA_CHECK',
    await openSite(({ body }, response) => response.end(JSON.stringify(verdicts[body] ?? { success: false }))),
  )
  vi.stubEnv('TAVRIK_CAPTCHA_SECRET', 'ours')
  const { send, submission, solve } = await open({ captcha: 'recaptcha' })
  const answers = [...['person', 'robot', 'forged'].map(solution => ({ key: 'recaptcha', solution })), await solve()]
  expect(await Promise.all(answers.map(solved => send([submission()], solved)))).toEqual([200, 403, 403, 403])
})
