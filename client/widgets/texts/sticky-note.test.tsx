import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue } from '#client/core'
import { holdTypingFor } from '#client/ui'
import { openTestPage } from '../../testing'
import type { Dashboard, WidgetRecord } from '../framework/widgets'
import { StickyNoteWidget } from './sticky-note'

test('what is typed before a new note is there stands on it, and only on that one', async () => {
  const { show, scope } = await openTestPage()
  const texts = () =>
    [...document.querySelectorAll('textarea[aria-label]')].map(field => (field as HTMLTextAreaElement).value)
  const dashboard = { canEdit$: ObservableValue(true) } as unknown as Dashboard
  const rest = { dashboard, sourceLists$: ObservableValue([]), width$: ObservableValue(0), height$: ObservableValue(0) }
  const note = (uuid: string) => {
    const widget$ = ObservableValue<WidgetRecord>({ uuid, type: 'stickyNote', title: uuid })
    return <StickyNoteWidget {...rest} widget$={widget$} update={() => {}} />
  }
  holdTypingFor('shopping', scope)
  await userEvent.keyboard('Milk{Enter}Br')
  show(note('ideas'))
  show(note('shopping'))
  await userEvent.keyboard('ead')
  await expect.poll(texts).toEqual(['', 'Milk\nBread'])
})
