import '../styles/layers.css'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue, setTexts } from '#client/core'
import texts from '#localization/en/ui.json'
import { drawn, painted, show } from '../../core/testing'
import { Button } from '../button/button'
import { ListRow, type ListRowProps, SwitchRow } from './list-row'
import { ListRowInput } from './list-row-input'
import { ListSection } from './list-section'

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
  const [open, more] = [vi.fn(), vi.fn()]
  const row = show(<ListRow title="Jonas" onPress={open} actions={<Button icon="dots" label="More" onPress={more} />} />)
  await userEvent.click(row.querySelector('[aria-label=More]') as Element)
  expect([open.mock.calls.length, more.mock.calls.length]).toEqual([0, 1])
  expect(row.querySelector('button button')).toBeNull()
})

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
  expect(place.querySelector('.tavrik-ui-list__rows')?.clientHeight).toBe(0)
  await painted()
  await userEvent.click(place.querySelector('[aria-expanded=true]') as Element)
  await vi.waitFor(() => expect(place.querySelector('.ui-row')).toBeNull())
  expect(isOpen$.getValue()).toBe(false)
})

test('the name of a row that is typed into moves up for a value or the focus, and may say something else there', async () => {
  setTexts(texts)
  const name$ = ObservableValue('')
  const place = show(<ListRowInput label="Your name" activeLabel="Name" value$={name$} isRequired />)
  await drawn()
  const [label, input] = [place.querySelector('label'), place.querySelector('input')] as [HTMLElement, HTMLInputElement]
  expect([label.textContent, place.querySelector('[role=alert]')?.textContent]).toEqual(['Your name', 'Your name is missing'])
  input.focus()
  await drawn()
  expect(label.textContent).toBe('Name')
  input.blur()
  name$.setValue('Mara')
  await drawn()
  expect([label.textContent, place.querySelector('[role=alert]')]).toEqual(['Name', null])
  expect(input.labels?.[0]).toBe(label)
})
