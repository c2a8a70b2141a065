/** A new entry by the form that its list has chosen for that. */
import './form.css'
import { allIdOf, peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, Loaded, load, Notice } from '#client/ui'
import type { ListEntry, NewEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { findProblem } from '#shared/forms/controls'
import { controlsOf, type FormSettings, readPages } from '#shared/forms/pages'
import { closingForm } from './form.dialog'
import { FormFilling } from './form-filling'
import type { FormRun } from './form-run'

interface FormEntryInput {
  list: List
  listElements: readonly ListElement[]
  formViewUuid: string
  /** What the entry begins with, such as the column in which it is made. */
  entryPrototype?: NewEntry
}

export const FormEntryDialog = defineDialog<FormEntryInput, ListEntry>(
  'FormEntryDialog',
  { dialogClassNames: ['tavrik-form-dialog'], swipeToDismiss: false },
  ({ list$, listElements$, formViewUuid$, entryPrototype$ }, scope, $dialog) => {
    const list = peek(list$)
    const listId = list.id
    const store = scope.service('TavrikStore')
    const isGuest = scope.service('AuthenticationService').isGuest()
    const form = load(scope, () => store.listView({ listId, uuid: peek(formViewUuid$) }).load())
    let run: FormRun | undefined
    $dialog.setCloseHandler(closingForm($dialog, () => run))
    return () => (
      <>
        <DialogHeader title={list.name} />
        <DialogContent class="tavrik-form-dialog__content">
          <Loaded of={form}>
            {view => {
              const settings = view.settings as FormSettings
              const pages = readPages({ settings, list, listElements: peek(listElements$) }, text)
              if (controlsOf(pages).some(findProblem))
                return <Notice kind="warning">{text('FORM.INVALID.TEXT')}</Notice>
              return (
                <FormFilling
                  options={{
                    ...settings,
                    list,
                    pages,
                    formViewId: allIdOf(view),
                    entryOverwrites: peek(entryPrototype$),
                    captcha: isGuest ? settings.captcha : null,
                    waitForServerResponse: isGuest,
                  }}
                  onOpened={opened => {
                    run = opened
                  }}
                  onSent={entry => void $dialog.finish(entry)}
                />
              )
            }}
          </Loaded>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    FormEntryDialog: typeof FormEntryDialog
  }
}
