/*
 * Draws rows and sections in a browser and checks them by what ends up in the document: tags,
 * attributes, texts, focus and height. Clicks and typing mostly go through `userEvent`, while
 * values that change from outside are set directly on the observables a test holds. Drawing
 * follows a change with a delay, hence the waiting between an act and what is expected of it.
 */
import '../styles/layers.css'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope, component, ObservableValue, setTexts } from '#client/core'
import texts from '#localization/en/ui.json'
import { drawn, pageServices, painted, show } from '../../core/testing'
import { Button } from '../button/button'
import { ListRow, type ListRowProps, SwitchRow } from './list-row'
import { ListRowInput } from './list-row-input'
import { ListSection } from './list-section'
import { SavedTextRow } from './saved-text-row'

// Each case holds its name, the props, the expected tag and the expected `href`, where `null`
// means that the attribute is absent. Browsers drop a line break inside an address, so
// `java\nscript:` would count as a script; that row stays an `A` but gets no `href`.
test.each<[string, ListRowProps, string, string | null]>([
  ['with an address is a link', { href: '/list/7' }, 'A', '/list/7'],
  ['with an unsafe address leads nowhere', { href: 'java\nscript:alert(1)' }, 'A', null],
  ['that does something is a button', { onPress: () => {} }, 'BUTTON', null],
  ['of a kind alone can’t be pressed', { kind: 'error' }, 'DIV', null],
])('a row %s', (_case, props, tag, href) => {
  const row = show(<ListRow title="Row" {...props} />).firstElementChild as HTMLElement
  expect([row.tagName, row.getAttribute('href')]).toEqual([tag, href])
})

test('buttons at the end of a row don’t press the row', async () => {
  const open = vi.fn()
  const more = vi.fn()
  const row = show(
    <ListRow title="Jonas" onPress={open} actions={<Button icon="dots" label="More" onPress={more} />} />,
  )
  await userEvent.click(row.querySelector('[aria-label=More]') as Element)
  expect([open.mock.calls.length, more.mock.calls.length]).toEqual([0, 1])
  expect(row.querySelector('button button')).toBeNull()
})

// A click on a label is passed on to its control, whose own click bubbles through the label again.
// Were both counted, the value would go from false to true and back.
test('a press anywhere in its row turns a switch, once', async () => {
  const isOn$ = ObservableValue(false)
  const row = show(<SwitchRow title="Sounds" value$={isOn$} />)
  await userEvent.click(row.querySelector('.ui-row__title') as Element)
  expect(isOn$.getValue()).toBe(true)
})

test('a section without rows takes no room, and one that closes lets its rows go', async () => {
  const isOpen$ = ObservableValue(true)
  const place = show(
    <>
      <ListSection header="Empty" />
      <ListSection header="Fields" isOpen$={isOpen$}>
        <ListRow title="Stage" />
      </ListSection>
    </>,
  )
  // The first match belongs to `Empty`: without `isOpen$` its container for rows is drawn even
  // with nothing in it.
  expect(place.querySelector('.tavrik-ui-list__rows')?.clientHeight).toBe(0)
  await painted()
  await userEvent.click(place.querySelector('[aria-expanded=true]') as Element)
  await expect.poll(() => place.querySelector('.ui-row')).toBeNull()
  expect(isOpen$.getValue()).toBe(false)
})

test('the name of a row that is typed into moves up for a value or the focus, and may say something else there', async () => {
  setTexts(texts)
  const name$ = ObservableValue('')
  const place = show(<ListRowInput label="Your name" activeLabel="Name" value$={name$} isRequired />)
  await drawn()
  const [label, input] = [place.querySelector('label'), place.querySelector('input')] as [HTMLElement, HTMLInputElement]
  expect([label.textContent, place.querySelector('[role=alert]')?.textContent]).toEqual([
    'Your name',
    'Your name is missing',
  ])
  // The value is still empty here, so the focus alone brings the shorter label. Below, the value
  // alone has to keep it.
  input.focus()
  await drawn()
  expect(label.textContent).toBe('Name')
  input.blur()
  name$.setValue('Mara')
  await drawn()
  expect([label.textContent, place.querySelector('[role=alert]')]).toEqual(['Name', null])
  expect(input.labels?.[0]).toBe(label)
})

test('a text that is saved by itself: what fails stays and can be tried again, Escape takes back, and nobody types over it', async () => {
  setTexts(texts)
  const name$ = ObservableValue('Mara')
  let isAway = true
  // Behaves like a store that shows a change at once and takes it back on failure: `name$` goes to
  // the new name, then returns to `former` before the error is thrown. The row must not mistake
  // that return for a change from elsewhere.
  const save = vi.fn(async (name: string) => {
    const former = name$.getValue()
    name$.setValue(name)
    await drawn()
    if (!isAway) return
    name$.setValue(former)
    throw new Error('The server is away')
  })
  const Row = component('row', () => () => <SavedTextRow label="Name" value={name$.getValue()} onSave={save} />)
  const place = show(<Row />, applicationScope(pageServices()))
  const input = place.querySelector('input') as HTMLInputElement
  const tryAgain = () =>
    [...place.querySelectorAll('button')].find(({ textContent }) => textContent === texts['UI.LOADED.TRY_AGAIN'])

  await userEvent.fill(input, 'Mara Holm ')
  // The typed text no longer equals the former value `Mara`, so the row ignores this change and
  // still keeps `Mara` as what stood there at the beginning.
  name$.setValue('Mara L.')
  await drawn()
  expect(input.value).toBe('Mara Holm ')
  input.blur()
  await drawn()
  await drawn()
  expect([input.value, place.querySelector('[role=alert]')?.textContent]).toEqual([
    'Mara Holm',
    texts['UI.FORM.NOT_SAVED'],
  ])
  isAway = false
  tryAgain()?.click()
  await drawn()
  await drawn()
  expect([name$.getValue(), tryAgain(), place.querySelector('[role=alert]')]).toEqual(['Mara Holm', undefined, null])
  // What a colleague has made of it meanwhile, nobody here had seen.
  expect(save.mock.lastCall).toEqual(['Mara Holm', 'Mara'])

  await userEvent.fill(input, 'Something')
  await userEvent.keyboard('{Escape}')
  await drawn()
  input.blur()
  await drawn()
  // Escape has put the saved name back, so leaving the row finds nothing changed. The two calls
  // are the failed one and its repetition.
  expect([input.value, save.mock.calls.length]).toEqual(['Mara Holm', 2])
  name$.setValue('From elsewhere')
  await drawn()
  expect(input.value).toBe('From elsewhere')
})
