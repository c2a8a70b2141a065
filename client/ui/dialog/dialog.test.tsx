import '../styles/layers.css'
import { expect, test } from 'vitest'
import { ObservableValue } from '#client/core'
import { drawn, pageServices } from '../../core/testing'
import { defineDialog } from './dialog'
import { DialogContent, DialogHeader } from './page-parts'
import { withDialogs } from './testing'

const Rename = defineDialog<{ name: string }, string>('Rename', ({ name$ }, _, $dialog) => {
  const typed$ = ObservableValue(name$.getValue())
  $dialog.onSubmit(resolve => resolve(typed$.getValue()))
  return () => (
    <>
      <DialogHeader title="Rename" submit="Save" />
      <DialogContent>
        <input value={typed$.getValue()} onInput={event => typed$.setValue(event.currentTarget.value)} />
      </DialogContent>
    </>
  )
})

test('a dialog answers with what was typed', async () => {
  const dialogs = withDialogs(pageServices()).get('TavrikUiDialogService')
  const answer = dialogs.show(Rename, { name: 'Rebrand' })
  await drawn()
  await drawn()
  document.querySelector<HTMLElement>('.ui-button--primary')?.click()
  expect(await answer).toBe('Rebrand')
})
