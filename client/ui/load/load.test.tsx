import { expect, test } from 'vitest'
import { applicationScope, component, type Load, load, ObservableValue, partialResult, setTexts } from '#client/core'
import texts from '#localization/en/ui.json'
import { type ErrorKey, TavrikError } from '#shared/errors/errors'
import { fakeConnection } from '../../core/loading/testing'
import { drawn, pageServices, show } from '../../core/testing'
import { Empty } from './empty'
import { Loaded } from './loaded'

/** Answers come when the test says so, in any order. */
function open({ isFiltered = false } = {}) {
  setTexts(texts)
  const list$ = ObservableValue('a')
  const questions: { list: string; answer: (names: string[]) => void; fail: (key: ErrorKey) => void }[] = []
  const ask = (list: string) =>
    new Promise<string[]>((answer, reject) =>
      questions.push({ list, answer, fail: key => reject(new TavrikError(key)) }),
    )
  let names: Load<string[]> | undefined
  const Page = component('page', (_, scope) => {
    const loading = load(scope, [list$], ask)
    names = loading
    return () => (
      <Loaded
        of={loading}
        empty={<Empty title="No tasks yet" />}
        nothingFound={isFiltered && <Empty title="No task matches" />}
      >
        {found => found.join()}
      </Loaded>
    )
  })
  const { connected, checkConnection } = fakeConnection()
  const place = show(<Page />, applicationScope(pageServices().provide('TavrikStore', connected as never)))
  const settle = async (question: number, answer: string[] | ErrorKey) => {
    if (typeof answer === 'string') questions[question]?.fail(answer)
    else questions[question]?.answer(answer)
    await drawn()
  }
  return {
    place,
    checkConnection,
    list$,
    questions,
    settle,
    reload: () => names?.reload(),
    title: () => place.querySelector('h3')?.textContent,
  }
}

test('the answer to an earlier question never appears, and a new question hides the old answer', async () => {
  const { place, list$, settle } = open()
  await settle(0, ['first'])
  expect(place.textContent).toBe('first')
  list$.setValue('b')
  list$.setValue('c')
  await drawn()
  expect(place.querySelector('[aria-busy]')).not.toBeNull()
  await settle(2, ['of c'])
  await settle(1, ['of b'])
  expect(place.textContent).toBe('of c')
})

test('asked again, what is there stays until the new answer comes', async () => {
  const { place, settle, reload } = open()
  await settle(0, ['old'])
  reload()
  await drawn()
  expect(place.textContent).toBe('old')
  await settle(1, ['new'])
  expect(place.textContent).toBe('new')
})

test.each([
  ['nothing is there', false, 'No tasks yet'],
  ['a filter hides all', true, 'No task matches'],
])('%s', async (_case, isFiltered, expected) => {
  const { settle, title } = open({ isFiltered })
  await settle(0, [])
  expect(title()).toBe(expected)
})

test.each<[ErrorKey, string, boolean]>([
  ['UNKNOWN_ERROR', texts['UI.LOADED.FAILED.TITLE'], true],
  ['NOT_AVAILABLE_OFFLINE', texts['UI.LOADED.OFFLINE.TITLE'], true],
  ['UNAUTHENTICATED', texts['UI.LOADED.NO_ACCESS.TITLE'], false],
  ['NOT_FOUND', texts['UI.LOADED.GONE.TITLE'], false],
])('after %s it says what is wrong, and offers to try again where that can help', async (key, expected, canHelp) => {
  const { place, settle, title, questions } = open()
  await settle(0, key)
  expect([title(), Boolean(place.querySelector('button'))]).toEqual([expected, canHelp])
  place.querySelector('button')?.click()
  expect(questions.length).toBe(canHelp ? 2 : 1)
})

test.each<[ErrorKey, number]>([
  ['NOT_AVAILABLE_OFFLINE', 2],
  ['UNKNOWN_ERROR', 2],
  ['NOT_FOUND', 1],
])('after %s the connection that comes back leads to %i questions', async (key, expected) => {
  const { settle, checkConnection, questions } = open()
  checkConnection(false)
  await settle(0, key)
  checkConnection(true)
  expect(questions.length).toBe(expected)
})

test('a single request that got lost is asked again while the connection stays, and no faster each time it fails', async () => {
  const { place, settle, title, checkConnection, questions } = open()
  await settle(0, 'NOT_AVAILABLE_OFFLINE')
  checkConnection(true)
  // Nobody has to watch a skeleton come and go.
  await drawn()
  expect(title()).toBe(texts['UI.LOADED.OFFLINE.TITLE'])
  await settle(1, 'NOT_AVAILABLE_OFFLINE')
  checkConnection(true)
  expect(questions.length).toBe(2)
  checkConnection(false)
  checkConnection(true)
  await settle(2, ['there'])
  expect(place.textContent).toBe('there')
})

test('a part of the whole names what is missing, and is never shown as nothing', async () => {
  setTexts(texts)
  const error = new TavrikError('NOT_AVAILABLE_OFFLINE')
  let retries = 0
  const gaps = { missing: [{ listId: 2, error }], retry: () => void retries++ }
  const part$ = ObservableValue(partialResult(['of list 1'], gaps))
  const listsById$ = ObservableValue({ 2: { name: 'Invoices' } })
  const Page = component('page', (_, scope) => {
    const loading = load(scope, [part$], async part => part)
    return () => (
      <Loaded of={loading} empty="No tasks yet">
        {found => found.join()}
      </Loaded>
    )
  })
  const services = pageServices().provide('WorkspacesAndListsLiveCache', { listsById$ } as never)
  const place = show(<Page />, applicationScope(services))
  await expect.poll(() => place.textContent).toMatch(/Invoices could not be loaded.*of list 1/)
  part$.setValue(partialResult([], gaps))
  await expect.poll(() => place.textContent).toContain(texts['UI.LOADED.OFFLINE.TITLE'])
  place.querySelector('button')?.click()
  expect(retries).toBe(1)
  part$.setValue(partialResult([]))
  await expect.poll(() => place.textContent).toBe('No tasks yet')
})
