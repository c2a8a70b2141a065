import { component, ObservableValue } from '#client/core'
import { Button } from '../button/button'
import { defineDialog } from './dialog'
import { DialogContent, DialogHeader } from './page-parts'

export const title = 'Dialogs'

const Rename = defineDialog<{ name: string }, string>('Rename', ({ name$ }, _, $dialog) => {
  const typed$ = ObservableValue(name$.getValue())
  $dialog.onSubmit(resolve => resolve(typed$.getValue()))
  return () => (
    <>
      <DialogHeader title="Rename list" submit="Save" />
      <DialogContent>
        <label class="ui-field">
          <span class="ui-field__label">Name</span>
          <input class="ui-input" value={typed$.getValue()} onInput={event => typed$.setValue(event.currentTarget.value)} />
        </label>
      </DialogContent>
    </>
  )
})

const Modal = component('sample', (_, scope) => {
  const dialogs = scope.service('TavrikUiDialogService')
  return () => <Button onPress={() => void dialogs.show(Rename, { name: 'Rebrand' })}>Rename list</Button>
})

export const states = {
  'A form': () => <Modal />,
}
