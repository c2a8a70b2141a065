import './form-view.css'
import { directive, ignoreCancel, peek, text } from '#client/core'
import { findControlView } from '#client/forms'
import { DialogContent, DialogHeader, defineDialog, Icon, movesAmong } from '#client/ui'
import type { List } from '#contract/lists'
import type { FormControl } from '#shared/forms/controls'
import { type ControlTypeName, controlTypeNames } from '#shared/forms/controls'
import { type FormPage, makeControl } from '#shared/forms/pages'

interface CreateControlInput {
  list: List
  page: FormPage
  pages: readonly FormPage[]
}

/** A new question: first its type, then its settings. */
export const CreateFormControlDialog = defineDialog<CreateControlInput, FormControl | null>(
  'CreateFormControlDialog',
  { size: 'medium', isForm: false },
  (props, scope, $dialog) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const { appType } = scope.service('globals')
    // The forms app knows no other people.
    const types = controlTypeNames.filter(type => type !== 'personsInput' || appType !== 'forms')
    async function choose(type: ControlTypeName): Promise<void> {
      const view = findControlView(type)
      const control = makeControl(type, { title: type === 'textOutput' || !view ? '' : text(view.name) })
      const input = {
        control,
        isNewControl: true,
        page: peek(props.page$),
        pages: peek(props.pages$),
        list: peek(props.list$),
      }
      await dialogs.show('EditFormControlDialog', input, { containerKey: $dialog.containerKey, isWizard: true })
    }
    const moves = directive(movesAmong(scope, 'button', { byLetter: true }), (list: HTMLElement) => {
      list.querySelector('button')?.focus({ preventScroll: true })
      return undefined
    })
    return () => (
      <>
        <DialogHeader title={text('FORM_VIEW.CHOOSE_TYPE')} />
        <DialogContent>
          <div class="tavrik-form-types" ref={moves}>
            {types.map(type => {
              const view = findControlView(type)
              return (
                view && (
                  <button key={type} type="button" onClick={() => void choose(type).catch(ignoreCancel)}>
                    <span class="tavrik-form-types__icon">
                      <Icon name={view.icon} />
                    </span>
                    <span>
                      <b>{text(view.name)}</b>
                      <span class="ui-row__sub">{text(view.description)}</span>
                    </span>
                  </button>
                )
              )
            })}
          </div>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CreateFormControlDialog: typeof CreateFormControlDialog
  }
}
