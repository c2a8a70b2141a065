import { component, ignoreCancel, ObservableValue, peek, text } from '#client/core'
import { ControlFrame, findControlView } from '#client/forms'
import { DragHandle, Icon, Notice } from '#client/ui'
import type { NewEntry } from '#contract/entries'
import { type FormControl, findProblem } from '#shared/forms/controls'
import { changePage, followAnswers } from '#shared/forms/editing'
import type { FormPage } from '#shared/forms/pages'
import type { DesignedForm } from './designed-form'

interface ControlCardProps {
  form: DesignedForm
  page: FormPage
  control: FormControl
}

/** A question as people will see it. It takes no answer here: a press anywhere opens its settings. */
export const ControlCard = component<ControlCardProps>('tavrikFormViewAbstractControl', (props, scope) => {
  const { control$, page$ } = props
  const form = peek(props.form$)
  const dialogs = scope.service('TavrikUiDialogService')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  /** Only what a question fills in by itself. */
  const entry$ = ObservableValue<NewEntry>({})

  async function edit(): Promise<void> {
    const control = peek(control$)
    const page = peek(page$)
    const pages = peek(form.pages$)
    const edited = await dialogs.show('EditFormControlDialog', {
      control,
      page,
      pages,
      list: peek(form.list$),
    })
    if (edited === null) await form.removeControl(control)
    else if (edited)
      await form.change(
        seen =>
          changePage(followAnswers(seen, control, edited), page, ({ controls }) => ({
            controls: controls.map(each => (each.key === edited.key ? edited : each)),
          })),
        pages,
      )
  }
  /**
   * Fields are hidden only from those who may not change them. To them one that is there looks as if it were gone, and the
   * answers of customers would go into another one.
   */
  const isFieldHidden = () =>
    findProblem(control$.getValue()) === 'field-gone' &&
    !hasPermissionsInResource({ listId: form.list$.getValue().id, permissions: ['updateListElements'] })
  const nameProblem = () => {
    if (!findProblem(control$.getValue())) return undefined
    if (isFieldHidden()) return <Notice icon="eye-off">{text('FORM_VIEW.FIELD_HIDDEN')}</Notice>
    return <Notice kind="warning">{text('FORM_VIEW.FIELD_MISSING')}</Notice>
  }
  return () => {
    const control = control$.getValue()
    const view = findControlView(control.type)
    const name = control.title || (view ? text(view.name) : text('FORM.UNKNOWN_CONTROL'))
    const isReadOnly = form.isReadOnly$.getValue()
    return (
      <div class="tavrik-form-card">
        <div inert>
          <ControlFrame key={control.type} control={control} entry$={entry$} />
          {nameProblem()}
        </div>
        {!isReadOnly && (
          <>
            {!isFieldHidden() && (
              <button
                type="button"
                class="tavrik-form-card__open"
                aria-label={text('FORM_VIEW.EDIT_QUESTION', { name })}
                onClick={() => void edit().catch(ignoreCancel)}
              >
                <Icon name="pencil" />
              </button>
            )}
            <DragHandle name={name} />
          </>
        )}
      </div>
    )
  }
})
