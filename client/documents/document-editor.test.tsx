import type { Editor } from '@tiptap/core'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { Awareness } from 'y-protocols/awareness'
import * as Y from 'yjs'
import { ObservableValue } from '#client/core'
import { holdTypingFor } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { openTestPage } from '../testing'
import { DocumentEditor } from './document-editor'

async function open(doc = new Y.Doc()) {
  const { show, scope } = await openTestPage()
  const awareness = new Awareness(doc)
  const synced = {
    ...{ doc, awareness, whenLoaded: Promise.resolve() },
    hasError$: ObservableValue(false),
    initialLoadDone$: ObservableValue(true),
    destroy: () => awareness.destroy(),
  }
  const appear = () =>
    show(
      <DocumentEditor
        workspace={{ id: 7, uuid: 'minutes', name: 'Minutes' } as Workspace}
        synced={synced}
        user={{ id: 1, name: 'Mara', color: '#34c77c' }}
        canEdit$={ObservableValue<boolean | null>(true)}
        editor$={ObservableValue<Editor | null>(null)}
      />,
    )
  return { scope, appear }
}

test('what is typed while a new document is on its way begins its text', async () => {
  const doc = new Y.Doc()
  const { scope, appear } = await open(doc)
  holdTypingFor('minutes', scope, 'Ag')
  await userEvent.keyboard('enda{Enter}Pri')
  appear()
  await userEvent.keyboard('nters')
  const stored = () => doc.getXmlFragment('default').toString()
  await expect.poll(stored).toMatch(/>Agenda<.*>Printers</)
})

test('restoring once too often takes nothing back', async () => {
  const { appear } = await open()
  appear()
  const written = page.getByRole('textbox', { name: 'Minutes' })
  await written.click()
  await userEvent.keyboard('Agenda')
  await userEvent.keyboard('{Control>}z{/Control}')
  await expect.element(written).not.toHaveTextContent('Agenda')
  // With the small letter, as browsers on a Mac tell of it.
  const restore = () =>
    written
      .element()
      .dispatchEvent(
        new KeyboardEvent('keydown', { key: 'z', ctrlKey: true, shiftKey: true, bubbles: true, cancelable: true }),
      )
  restore()
  await expect.element(written).toHaveTextContent('Agenda')
  restore()
  expect(written.element().textContent).toContain('Agenda')
})
