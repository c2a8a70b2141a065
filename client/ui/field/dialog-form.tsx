import type { ComponentChildren } from 'preact'
import { component } from '#client/core'
import { dialogAround } from '../dialog/dialog'
import { DialogContent } from '../dialog/page-parts'
import { Form, type FormController, makeForm } from './form'

interface DialogFormProps {
  /** For a page that decides by itself when its form is checked. */
  of?: FormController
  children: ComponentChildren
}

/**
 * A page that is one form: Enter in any of its lines submits the dialog. `onSubmit` and `onConfirm` of the dialog hear of
 * it once everything is filled rightly.
 */
export const DialogForm = component<DialogFormProps>('tavrikUiDialogForm', ({ of$, children$ }, scope) => {
  const $dialog = dialogAround(scope)
  const form = of$.getValue() ?? makeForm(scope)
  if (!of$.getValue()) $dialog?.checkFirst(form)
  return () => (
    <DialogContent>
      <Form of={form} onSubmit={() => $dialog?.submit()}>
        {children$.getValue()}
      </Form>
    </DialogContent>
  )
})
