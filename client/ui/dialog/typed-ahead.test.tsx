/*
 * Plays keys into a real page before the field they are meant for exists, then brings the field
 * and looks at where the text went. In these tests a hold is started, keys are pressed, and the
 * focus is put on a field, which is what sets the pouring off. Pouring runs on in microtasks after
 * `focus()`, so results are polled for and not read at once.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { cdp, userEvent } from 'vitest/browser'
import { applicationScope, ObservableValue } from '#client/core'
import { pageServices, show } from '../../core/testing'
import { DynamicInput } from '../input'
import { holdTypingForNextField } from './typed-ahead'

test('what was typed waits for a field that is slow to come, and keys are free again where nothing was', async () => {
  // Just the two timer functions are faked: long waits pass at once, while the microtasks that
  // pour the text run as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const heard: string[] = []
  const listener = ({ key }: KeyboardEvent) => void heard.push(key)
  // A held key is stopped in the capture phase at the window, so this list gets only keys that
  // were let through.
  document.addEventListener('keydown', listener)
  onTestFinished(() => document.removeEventListener('keydown', listener))
  const field = document.createElement('input')
  onTestFinished(() => field.remove())

  holdTypingForNextField()
  await userEvent.keyboard('Tea')
  // At 5000 ms the hold finds "Tea" and grants itself 30,000 more. It would end at 35,000, so
  // "pot" at 20,000 is still held.
  vi.advanceTimersByTime(20_000)
  await userEvent.keyboard('pot')
  document.body.append(field)
  field.focus()
  await expect.poll(() => field.value).toBe('Teapot')
  expect(heard).toEqual([])

  // With the focus still in the field, the second hold would pour into it at once and end, and its
  // time limit would go untested.
  field.blur()
  holdTypingForNextField()
  vi.advanceTimersByTime(5000)
  await userEvent.keyboard('n')
  expect(heard).toEqual(['n'])
})

test('lines that were typed before the line for new entries was there make one entry each', async () => {
  const text$ = ObservableValue('')
  const made: string[] = []
  const take = (typed: string, event: KeyboardEvent) => {
    event.preventDefault()
    made.push(typed)
    // What is left is poured on only into an empty field, so "Coffee" needs "Tea" to be gone.
    text$.setValue('')
  }
  holdTypingForNextField()
  await userEvent.keyboard('Tea{Enter}Coffee{Enter}Mi')
  const shown = show(<DynamicInput value$={text$} label="New" isPlain onEnter={take} />)
  const field = shown.querySelector('textarea') as HTMLTextAreaElement
  field.focus()
  // The focus has ended the hold by now, so these letters reach the field directly, behind the
  // poured "Mi".
  await userEvent.keyboard('lk')
  await expect.poll(() => [...made, field.value]).toEqual(['Tea', 'Coffee', 'Milk'])
})

test('a message that was written and ended before its field was there is sent', async () => {
  const sent: (string | null)[] = []
  const field = document.createElement('div')
  onTestFinished(() => field.remove())
  field.contentEditable = 'plaintext-only'
  field.addEventListener('keydown', event => {
    if (event.key !== 'Enter') return
    event.preventDefault()
    sent.push(field.textContent)
    field.textContent = ''
  })
  holdTypingForNextField()
  await userEvent.keyboard('Tea?{Enter}Or')
  document.body.append(field)
  field.focus()
  await expect.poll(() => [...sent, field.textContent]).toEqual(['Tea?', 'Or'])
})

test('Tab that was typed before its fields were there leads from one to the next, and presses no button behind them', async () => {
  const onPress = vi.fn()
  holdTypingForNextField()
  // Held as "Tea", "Green" and a space with an Enter, split at the tabs. The last part meets a
  // button and is dropped.
  await userEvent.keyboard('Tea{Tab}Green{Tab} {Enter}')
  const place = show(
    <form onSubmit={event => event.preventDefault()}>
      <input />
      <textarea />
      <button type="button" onClick={onPress}>
        Delete
      </button>
    </form>,
  )
  place.querySelector('input')?.focus()
  await expect.poll(() => document.activeElement?.localName).toBe('button')
  expect([...place.querySelectorAll<HTMLInputElement>('input, textarea')].map(({ value }) => value)).toEqual([
    'Tea',
    'Green',
  ])
  expect(onPress).not.toHaveBeenCalled()
})

test('Enter that was pressed while the page was still busy with its field is heard there', async () => {
  const scope = applicationScope(pageServices()).child('field')
  const field = document.createElement('input')
  onTestFinished(() => field.remove())
  const heard: string[] = []
  const openSlowly = () => {
    const from = performance.now()
    while (performance.now() - from < 300);
    document.body.append(field)
    scope.listen<KeyboardEvent>(field, 'keydown', ({ key }) => void heard.push(key))
    field.focus()
  }
  await userEvent.click(document.body)
  // Added before the hold's own listener, so it runs first: its field ends the hold before this
  // Enter can be added to "Tea" as a line break.
  addEventListener('keydown', openSlowly, { capture: true, once: true })
  holdTypingForNextField('Tea')
  // The first one keeps the page busy while the second comes.
  const browser = cdp() as unknown as { send(method: string, options: object): Promise<unknown> }
  const enter = { type: 'keyDown', key: 'Enter', text: '\r', windowsVirtualKeyCode: 13 }
  // Both are sent without waiting in between. A second Enter sent after the field had come would
  // be heard without being pressed anew.
  await Promise.all([enter, enter].map(key => browser.send('Input.dispatchKeyEvent', key)))
  await expect.poll(() => [field.value, ...heard]).toEqual(['Tea', 'Enter'])
})
