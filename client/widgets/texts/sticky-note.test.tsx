import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue, text } from '#client/core'
import { holdTypingFor } from '#client/ui'
import { openTestPage } from '../../testing'
import type { Dashboard, WidgetRecord } from '../framework/widgets'
import { StickyNoteWidget } from './sticky-note'

const dashboard = { canEdit$: ObservableValue(true) } as unknown as Dashboard
const rest = { dashboard, sourceLists$: ObservableValue([]), width$: ObservableValue(0), height$: ObservableValue(0) }

test('what is typed before a new note is there stands on it, and only on that one', async () => {
  const { show } = await openTestPage()
  const texts = () =>
    [...document.querySelectorAll('textarea[aria-label]')].map(field => (field as HTMLTextAreaElement).value)
  const note = (uuid: string) => {
    const widget$ = ObservableValue<WidgetRecord>({ uuid, type: 'stickyNote', title: uuid })
    return <StickyNoteWidget {...rest} widget$={widget$} update={() => {}} />
  }
  holdTypingFor('shopping')
  await userEvent.keyboard('Milk{Enter}Br')
  show(note('ideas'))
  show(note('shopping'))
  await userEvent.keyboard('ead')
  await expect.poll(texts).toEqual(['', 'Milk\nBread'])
})

test('what a colleague writes on a note stays while somebody types on it', async () => {
  const { show } = await openTestPage()
  const widget$ = ObservableValue<WidgetRecord>({
    uuid: 'shared',
    type: 'stickyNote',
    title: 'Note',
    settings: { text: 'Milk' },
  })
  const update = (changes: object) => widget$.setValue({ ...widget$.getValue(), ...changes })
  const written = () => (widget$.getValue().settings as { text: string }).text
  const field = show(<StickyNoteWidget {...rest} widget$={widget$} update={update} />).querySelector('textarea')
  await userEvent.click(field as HTMLTextAreaElement)
  await userEvent.keyboard('{End}, tea')
  update({ settings: { text: 'Oat milk' } })
  await expect.poll(written).toBe('Oat milk, tea')
  await userEvent.keyboard(' and jam')
  ;(field as HTMLTextAreaElement).blur()
  await expect.poll(written).toBe('Oat milk, tea and jam')
  expect((field as HTMLTextAreaElement).value).toBe('Oat milk, tea and jam')
})

test('what is typed takes the place of the proposed text, and goes on behind any other', async () => {
  const { show } = await openTestPage()
  const noteWith = (written: string) => {
    const settings = { text: written }
    const widget$ = ObservableValue<WidgetRecord>({ uuid: written, type: 'stickyNote', title: written, settings })
    return show(<StickyNoteWidget {...rest} widget$={widget$} update={() => {}} />).querySelector('textarea')
  }
  for (const [written, expected] of [
    [text('NEW_LIST_TEMPLATE.ELEMENTS.NOTES'), 'Milk'],
    ['Bread, ', 'Bread, Milk'],
  ] as const) {
    const field = noteWith(written) as HTMLTextAreaElement
    await userEvent.click(field)
    await userEvent.keyboard('Milk')
    expect(field.value).toBe(expected)
  }
})
