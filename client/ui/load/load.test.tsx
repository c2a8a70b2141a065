import { expect, test } from 'vitest'
import { applicationScope, component, ObservableValue, setTexts } from '#client/core'
import texts from '#localization/en/ui.json'
import { type ErrorKey, TavrikError } from '#shared/errors/errors'
import { drawn, pageServices, show } from '../../core/testing'
import { Empty } from './empty'
import { type Load, load } from './load'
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
  const isOnline$ = ObservableValue(true)
  const place = show(<Page />, applicationScope(pageServices().provide('TavrikStore', { isOnline$ } as never)))
  const settle = async (question: number, answer: string[] | ErrorKey) => {
    if (typeof answer === 'string') questions[question]?.fail(answer)
    else questions[question]?.answer(answer)
    await drawn()
  }
  return {
    place,
    isOnline$,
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
  ['NOT_FOUND', 1],
])('after %s the connection that comes back leads to %i questions', async (key, expected) => {
  const { settle, isOnline$, questions } = open()
  isOnline$.setValue(false)
  await settle(0, key)
  isOnline$.setValue(true)
  expect(questions.length).toBe(expected)
})
