/*
 * Plays people who type faster than the page opens fields: a test begins a hold, sends keys,
 * compositions or a paste into the browser, then brings the field and polls until the text stands
 * there. Polling is needed because the held text is played in asynchronous steps after the field
 * takes the focus. The order of begin, type and focus matters, as a text field that takes the
 * focus first would end the hold with nothing in it. Holds are module state of the code under
 * test, so timers and listeners that a test changes are put back by `onTestFinished`, even after a
 * failure.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { cdp, userEvent } from 'vitest/browser'
import { applicationScope, ObservableValue } from '#client/core'
import { pageServices, painted, show } from '../../core/testing'
import { Button } from '../button'
import { DynamicInput } from './dynamic-input'
import {
  holdTyping,
  holdTypingFor,
  holdTypingForNextDialog,
  holdTypingForNextField,
  openByTyping,
  typedInVain,
  typingFor,
} from './early-typing'
import { Input } from './input'

const browser = () => cdp() as unknown as { send(method: string, options: object): Promise<unknown> }
/**
 * Replaces the composition so far and leaves it open, with the caret behind the text.
 */
const write = (text: string) =>
  browser().send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
/** As an input method does, sign by sign. */
async function compose(signs: readonly string[]): Promise<void> {
  for (const text of signs) await write(text)
  // Commits the last sign and ends the composition. Of ち, ちゃ and 茶 only 茶 stays, since each has
  // replaced the one before.
  await browser().send('Input.insertText', { text: signs.at(-1) })
}
/**
 * A dispatched paste event makes the browser insert nothing by itself, so the text arrives only if
 * a listener takes it from `clipboardData`.
 */
async function paste(text: string): Promise<void> {
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', text)
  document.activeElement?.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
}

/**
 * Each begins a hold and answers with the step that brings the field, so that the typing can
 * happen between the two.
 */
const begins: Readonly<Record<string, (left: Element) => (field: HTMLElement) => void>> = {
  'the next dialog': left => {
    // Takes no focus yet: the first key, still pressed in the field that was left, moves it to the
    // unseen one.
    holdTypingForNextDialog(left)
    return field => {
      holdTyping().hasOpened(true)
      field.focus()
    }
  },
  'the next field': left => {
    holdTypingForNextField('', left)
    return field => field.focus()
  },
  'a new record': () => {
    holdTypingFor('tea')
    return field => {
      field.focus()
      typingFor('tea')?.play()
    }
  },
}
/**
 * An Enter before any text writes nothing, while one behind "Tea" becomes a line break. Escape
 * throws away a text that no Enter has ended, but keeps finished lines, so "Tea", Enter, Escape
 * leaves "Tea\n".
 */
const typings: readonly (readonly [string, () => Promise<unknown>, string])[] = [
  ['letters, and a correction', () => userEvent.keyboard('Teax{Backspace} pot'), 'Tea pot'],
  ['lines', () => userEvent.keyboard('{Enter}Tea{Enter}pot'), 'Tea\npot'],
  ['a composition', () => userEvent.keyboard('T').then(() => compose(['ち', 'ちゃ', '茶'])), 'T茶'],
  ['lines that are pasted', () => userEvent.keyboard('T').then(() => paste('ea\n\tpot')), 'Tea\n\tpot'],
  ['Escape behind a text', () => userEvent.keyboard('Tea{Escape}'), ''],
  ['Escape behind a line that Enter has ended', () => userEvent.keyboard('Tea{Enter}{Escape}'), 'Tea\n'],
]
const cases = Object.entries(begins).flatMap(([place, begin]) =>
  typings.map(([what, type, expected]) => ({
    place,
    what,
    begin,
    type,
    // A record is there already: Escape ends what was written into it.
    expected: place === 'a new record' && !expected ? 'Tea' : expected,
  })),
)
test.each(cases)('for $place: $what, and nothing for the field that was left', async ({ begin, type, expected }) => {
  // However long a busy machine takes over the keys.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  // With `setTimeout` faked, the 5 seconds after which an empty hold gives up can't run out
  // between the keys.
  onTestFinished(() => void vi.useRealTimers())
  const place = show(
    <div>
      <input value="Amira" />
    </div>,
  )
  const left = place.querySelector('input') as HTMLInputElement
  left.focus()
  const heard = vi.fn()
  // The hold stops keys on the window while they are captured, so this listener hears just those
  // that got past it.
  document.addEventListener('keydown', heard)
  onTestFinished(() => document.removeEventListener('keydown', heard))
  const arrive = begin(left)
  await type()
  // Has to come before the "!" below, which does reach the document.
  expect([left.value, heard.mock.calls.length]).toEqual(['Amira', 0])
  const field = document.createElement('textarea')
  place.append(field)
  arrive(field)
  await expect.poll(() => field.value).toBe(expected)
  // The caret stands behind what was played, and no hold takes the key any more.
  await userEvent.keyboard('!')
  expect(field.value).toBe(`${expected}!`)
})

test('a field that comes while an input method is writing waits for the end of its word', async () => {
  holdTypingForNextField()
  await userEvent.keyboard('T')
  await write('ち')
  // What the press has opened waits for its own field.
  holdTypingForNextField()
  const place = show(<Input value$={ObservableValue('')} autofocus />)
  // The composition is still open here. If the focus moved now, the word would break off at ち.
  await painted()
  await compose(['ちゃ', '茶'])
  await expect.poll(() => place.querySelector('input')?.value).toBe('T茶')
  await userEvent.keyboard('!')
  expect(place.querySelector('input')?.value).toBe('T茶!')
})

test('the first letter of a name opens its choice, and stands in the search with the rest', async () => {
  const place = show(<Button onPress={() => {}}>Assign</Button>)
  place.querySelector('button')?.focus()
  const open = vi.fn()
  // The condition turns false with the first call, so no later letter begins a second hold.
  onTestFinished(openByTyping(open, () => !open.mock.calls.length))
  // None of these counts as a letter: Space is excluded, Enter and Tab have names longer than one
  // sign, and Ctrl+K is a shortcut.
  await userEvent.keyboard(' {Enter}{Tab}{Control>}k{/Control}')
  expect(open).not.toHaveBeenCalled()
  await userEvent.keyboard('T')
  await compose(['ち', 'ちゃ', '茶'])
  expect(open).toHaveBeenCalledOnce()
  const field = document.createElement('input')
  place.append(field)
  // The unseen field still has the focus, so this just starts listening for `focusin`. The focus
  // below then plays "T茶".
  holdTyping().hasOpened(true)
  field.focus()
  await expect.poll(() => field.value).toBe('T茶')
})

test('whoever presses twice what opens a field types into that field', async () => {
  pageServices().get('TavrikGlobalEventService')
  const place = show(<Button onPress={() => holdTypingForNextField()}>New</Button>)
  // The second mousedown meets a hold that exists already, and would drop it if it weren't
  // recognized as part of a double press.
  await userEvent.dblClick(place.querySelector('button') as Element)
  await userEvent.keyboard('Tea')
  const field = document.createElement('input')
  place.append(field)
  field.focus()
  await expect.poll(() => field.value).toBe('Tea')
})

test('words that no field comes for are offered to whoever typed them', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const offered: string[] = []
  const offer = (event: Event) => void offered.push((event as CustomEvent<string>).detail)
  addEventListener(typedInVain, offer)
  onTestFinished(() => removeEventListener(typedInVain, offer))
  // "n" is missing from the expected texts, because a single letter is not offered. `drop` works
  // apart from its hold, as it uses no `this`.
  for (const [typed, begin] of [
    ['Tea{Enter}pot', holdTypingForNextDialog],
    ['n', holdTypingForNextDialog],
    ['Cups', holdTypingForNextField],
    ['Plates', () => holdTypingFor('page').drop],
  ] as const) {
    const letGo = begin()
    await userEvent.keyboard(typed)
    letGo()
  }
  holdTypingForNextField()
  await userEvent.keyboard('Sugar')
  // A mousedown that is no second press drops the hold too.
  await userEvent.click(document.body)
  expect(offered).toEqual(['Tea\npot', 'Cups', 'Plates', 'Sugar'])
})

test('what was typed waits for a field that is slow to come, and keys are free again where nothing was', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const heard: string[] = []
  const listener = ({ key }: KeyboardEvent) => void heard.push(key)
  document.addEventListener('keydown', listener)
  onTestFinished(() => document.removeEventListener('keydown', listener))
  const field = document.createElement('input')
  onTestFinished(() => field.remove())

  holdTypingForNextField()
  await userEvent.keyboard('Tea')
  // After 5 seconds the hold finds "Tea" and waits another 30, so at 20 it still takes "pot".
  vi.advanceTimersByTime(20_000)
  await userEvent.keyboard('pot')
  document.body.append(field)
  field.focus()
  await expect.poll(() => field.value).toBe('Teapot')
  expect(heard).toEqual([])

  // With the focus still in this field, the next hold would end at once by playing nothing into
  // it, and its wait would go untested.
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
    // The next line is played here only if the field is empty after Enter. Otherwise "Coffee"
    // would be offered to its author instead.
    text$.setValue('')
  }
  holdTypingForNextField()
  await userEvent.keyboard('Tea{Enter}Coffee{Enter}Mi')
  const shown = show(<DynamicInput value$={text$} label="New" isPlain onEnter={take} />)
  const field = shown.querySelector('textarea') as HTMLTextAreaElement
  field.focus()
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
    // Marks Enter as taken, else a line break would be played in front of "Or".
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
  // The first Tab leads to the checkbox, the second to the textarea, the third to the button. The
  // Space and Enter behind that are discarded, as a button takes no text.
  await userEvent.keyboard('Tea{Tab}{Tab}Green{Tab} {Enter}')
  const place = show(
    <form onSubmit={event => event.preventDefault()}>
      <input />
      <input type="checkbox" />
      <textarea />
      <button type="button" onClick={onPress}>
        Delete
      </button>
    </form>,
  )
  place.querySelector('input')?.focus()
  await expect.poll(() => document.activeElement?.localName).toBe('button')
  // A checkbox without a value of its own reports "on".
  expect([...place.querySelectorAll<HTMLInputElement>('input, textarea')].map(({ value }) => value)).toEqual([
    'Tea',
    'on',
    'Green',
  ])
  expect(onPress).not.toHaveBeenCalled()
})

test('Tab behind an Enter that has led to the next field leads on from there', async () => {
  holdTypingForNextField()
  await userEvent.keyboard('Tea{Enter}Green{Tab}Cups')
  // Moves the focus within the keydown, since the player looks for the next field right after it.
  const goOn = ({ key, currentTarget }: { key: string; currentTarget: HTMLInputElement }) => {
    if (key === 'Enter') (currentTarget.nextElementSibling as HTMLElement).focus()
  }
  const place = show(
    <div>
      <input onKeyDown={goOn} />
      <input />
      <input />
    </div>,
  )
  const fields = [...place.querySelectorAll('input')]
  fields[0]?.focus()
  await expect.poll(() => fields.map(({ value }) => value)).toEqual(['Tea', 'Green', 'Cups'])
})

test('Enter that was pressed while the page was still busy with its field is heard there', async () => {
  const scope = applicationScope(pageServices()).child('field')
  const field = document.createElement('input')
  onTestFinished(() => field.remove())
  const heard: string[] = []
  const openSlowly = () => {
    const from = performance.now()
    // Blocks the page, so that the second Enter is older than the field by the time it arrives
    // there.
    while (performance.now() - from < 300);
    document.body.append(field)
    scope.listen<KeyboardEvent>(field, 'keydown', ({ key }) => void heard.push(key))
    field.focus()
  }
  await userEvent.click(document.body)
  // Added before the hold begins, so it runs ahead of the hold's own listener.
  addEventListener('keydown', openSlowly, { capture: true, once: true })
  holdTypingForNextField('Tea')
  // The first one keeps the page busy while the second comes.
  const enter = { type: 'keyDown', key: 'Enter', text: '\r', windowsVirtualKeyCode: 13 }
  // Sent together, as waiting for the first would hold back the second until the page is free.
  await Promise.all([enter, enter].map(key => browser().send('Input.dispatchKeyEvent', key)))
  // One Enter is heard: the first was aimed at the unseen field, and the second is pressed anew in
  // this one.
  await expect.poll(() => [field.value, ...heard]).toEqual(['Tea', 'Enter'])
})
