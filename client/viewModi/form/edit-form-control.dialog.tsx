import './form-view.css'
import { isEqual } from 'es-toolkit'
import type { FunctionComponent } from 'preact'
import { carryOut, ObservableValue, peek, text } from '#client/core'
import { type ControlSettingsProps, findControlView } from '#client/forms'
import { makeSending } from '#client/shell'
import {
  Button,
  DialogContent,
  DialogHeader,
  decideOnChanges,
  defineDialog,
  Field,
  Form,
  FormErrorMessage,
  isConfirmed,
  Loaded,
  load,
  makeForm,
  Select,
} from '#client/ui'
import type { List, ListElement } from '#contract/lists'
import {
  type ControlTypeName,
  controlTypeNames,
  type FormControl,
  fieldTypeOf,
  isInputControl,
} from '#shared/forms/controls'
import { isTested } from '#shared/forms/editing'
import { type FormPage, makeControl } from '#shared/forms/pages'
import {
  type Answers,
  elementDataFor,
  findFieldChanges,
  findFields,
  isNewField,
  labelsOf,
  makeField,
  nameOfField,
  withLabels,
} from './designer/field-of-control'

interface EditControlInput {
  control: FormControl
  page: FormPage
  pages: readonly FormPage[]
  list: List
  isNewControl?: boolean
}
const newField = 'new'

const choices = ['multipleChoiceTextInput', 'categoriesInput']
const takesTheSameAnswers = (before: string, after: string) => choices.includes(before) && choices.includes(after)

/** One question with its field, saved together. Answers with null when the question is to go. */
export const EditFormControlDialog = defineDialog<EditControlInput, FormControl | null>(
  'EditFormControlDialog',
  { size: 'medium', isForm: true },
  (props, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const confirms = scope.service('TavrikConfirmService')
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const before = peek(props.control$)
    const page = peek(props.page$)
    const pages = peek(props.pages$)
    const isNew = peek(props.isNewControl$) === true
    const list = peek(props.list$)
    const listId = list.id
    const mayCreate = () => hasPermissionsInResource({ listId, permissions: ['createListElements'] })
    const mayChange = () => hasPermissionsInResource({ listId, permissions: ['updateListElements'] })
    const elements$ = ObservableValue<readonly ListElement[]>([])
    /** The field of the question as it was when it was chosen. */
    let unedited = before.element
    scope.own(store.elements({ listId }).subscribe(({ elements }) => elements$.setValue(elements)))
    carryOut(
      store
        .elements({ listId })
        .load()
        .then(loaded => elements$.setValue(loaded)),
    )

    const withNewField = (control: FormControl, answers?: Answers): FormControl => {
      const element = peek(mayCreateAtFirst$) ? makeField(control.type, list, answers) : undefined
      return element ? { ...control, elementId: undefined, element } : control
    }
    const mayCreateAtFirst$ = scope.ComputedObservableValue(mayCreate)
    const control$ = ObservableValue(isNew ? withNewField(before) : before)
    const begun = peek(control$)
    const type$ = scope.DistinctObservableValue(() => control$.getValue().type)
    const form = makeForm(scope)
    const { send, renderFailure } = makeSending(scope)

    const usedHere = () => page.controls.flatMap(({ key, elementId }) => (key === before.key ? [] : (elementId ?? [])))
    const offeredFields = () => findFields(type$.getValue(), elements$.getValue())
    const noField$ = scope.ComputedObservableValue(() => {
      const control = control$.getValue()
      return isInputControl(control) && !control.element ? text('FORM_VIEW.FIELD_MISSING') : undefined
    })

    function chooseType(type: string): void {
      const { key, title, description, required, multiple, element, elementId, options } = peek(control$)
      const former = findControlView(peek(control$).type)
      const next = findControlView(type)
      const isUsualTitle = !title || (former && title === text(former.name))
      const made = makeControl(type, {
        key,
        title: isUsualTitle && next ? text(next.name) : title,
        description,
        ...(isInputControl({ type }) && { required }),
        ...(takesTheSameAnswers(peek(control$).type, type) && { multiple }),
      })
      // A field of another type would take no such answers.
      const keepsField = fieldTypeOf(type) === fieldTypeOf(peek(control$).type)
      control$.setValue(keepsField ? { ...made, element, elementId } : withOtherField(made, options))
    }
    /** Answers belong into the column that is called so, and not into a second, empty one. */
    function findNamesake({ type, title }: FormControl, elements = peek(elements$)): ListElement | undefined {
      const wanted = title?.trim().toLowerCase()
      return findFields(type, elements).find(
        ({ id, name }) => name.toLowerCase() === wanted && !usedHere().includes(id),
      )
    }
    /** Somebody has said that the answers are to stand apart. */
    let wantsNewField = false
    function findOwnField(control: FormControl, elements?: readonly ListElement[]): ListElement | undefined {
      if (!isNew || wantsNewField || !isNewField(control.element)) return undefined
      // The column "Date", which stood there before somebody wrote "Which day suits you?", stays.
      const title = text(findControlView(control.type)?.name ?? 'FORM_VIEW.UNTITLED')
      return findNamesake(control, elements) ?? findNamesake({ ...control, title }, elements)
    }
    function withOtherField(
      control: FormControl,
      answers: Answers | undefined,
      namesake = findNamesake(control),
    ): FormControl {
      if (!namesake) return withNewField(control, answers)
      unedited = namesake
      return { ...control, elementId: namesake.id, element: withLabels(namesake, answers) }
    }
    function chooseField(chosen: number | typeof newField): void {
      wantsNewField = chosen === newField
      const element =
        chosen === newField ? makeField(peek(type$), list) : peek(elements$).find(({ id }) => id === chosen)
      unedited = element
      const control = peek(control$)
      const usual = text(findControlView(control.type)?.name ?? 'FORM_VIEW.UNTITLED')
      // Until somebody writes a question, it is called as the field that it fills.
      const isProposed = isNew && (!control.title || [usual, control.element?.name].includes(control.title))
      const title = isProposed ? element?.name || usual : control.title
      control$.setValue({ ...control, title, elementId: element?.id, element })
    }

    /** The field as it is afterwards. Nothing: it was not saved, and the dialog says why. */
    async function saveField(control: FormControl): Promise<ListElement | undefined> {
      const element = control.element as ListElement
      const usual = text(findControlView(control.type)?.name ?? 'FORM_VIEW.UNTITLED')
      if (isNewField(element)) {
        const { uuid, elementcategory, businessData } = element
        const made = await send(
          store.elements({ listId }).create({
            uuid,
            elementcategory,
            name: nameOfField(control, usual),
            elementData: elementDataFor(control) as object,
            businessData: businessData as object,
          }),
        )
        return made?.result
      }
      const current = peek(elements$).find(({ id }) => id === element.id) ?? element
      if (!mayChange()) return current
      const name = nameOfField(control, usual)
      const isOtherName = control.title !== before.title || element.id !== before.elementId
      const renames =
        Boolean(control.title) &&
        isOtherName &&
        current.name !== name &&
        !(isNew && current.name.toLowerCase() === name.toLowerCase()) &&
        (await isConfirmed(
          confirms.confirm({
            title: text('FORM_VIEW.RENAME_FIELD'),
            text: text('FORM_VIEW.RENAME_FIELD_TEXT', { before: current.name, after: name }),
            okButtonText: text('FORM_VIEW.RENAME'),
            cancelButtonText: text('FORM_VIEW.KEEP_NAME'),
          }),
        ))
      const changes = { ...findFieldChanges(control, unedited ?? current, current), ...(renames && { name }) }
      if (!Object.keys(changes).length) return current
      const changed = await send(store.element({ listId, uuid: current.uuid }).update(changes as never))
      return changed?.result
    }

    $dialog.setCloseHandler(async ({ isSubmit, reasonToClose, resolve, reject }) => {
      const { clickOutside, backButtonClicked, cancelButtonClicked } = $dialog.reasonsToClose
      if (!isSubmit && reasonToClose === clickOutside) return
      if (reasonToClose === 'CONTROL_DELETED') return resolve(null)
      const isLeft = !isSubmit || reasonToClose === backButtonClicked
      // Escape and the way back are pressed by mistake, too.
      const isMeant = reasonToClose === cancelButtonClicked || isEqual(peek(control$), begun)
      if (isLeft) {
        const decision = isMeant ? 'discard' : await decideOnChanges(confirms.confirmUnsavedChanges())
        if (decision === 'stay') return
        if (decision === 'discard') return reject()
      }
      if (!form.check()) return
      const written = peek(control$)
      const own = findOwnField(written)
      const control = own ? withOtherField(written, labelsOf(written), own) : written
      if (!isInputControl(control)) return resolve({ ...control, element: undefined, elementId: undefined })
      const element = await saveField(control)
      if (element) resolve({ ...control, element, elementId: element.id })
    })
    async function remove(): Promise<void> {
      const question = confirms.confirmDelete({
        title: text('FORM_VIEW.DELETE_QUESTION'),
        text: text('FORM_VIEW.DELETE_QUESTION_TEXT'),
      })
      if (await isConfirmed(question)) await $dialog.submit('CONTROL_DELETED')
    }

    const drawField = () => {
      const { element } = control$.getValue()
      const own = findOwnField(control$.getValue(), elements$.getValue())
      const used = usedHere()
      return (
        <Field label={text('FORM_VIEW.FIELD')} hint={text('FORM_VIEW.FIELD_HINT')}>
          <Select
            value={own?.id ?? (isNewField(element) ? newField : (element?.id as number))}
            placeholder={text('FORM_RULE.CHOOSE')}
            options={[
              ...offeredFields().map(({ id, name }) => ({
                value: id as number | typeof newField,
                title: name,
                isDisabled: used.includes(id),
              })),
              ...(mayCreate()
                ? [{ value: newField as number | typeof newField, title: text('FORM_VIEW.NEW_FIELD') }]
                : []),
            ]}
            onChange={chooseField}
          />
        </Field>
      )
    }
    return () => {
      const type = type$.getValue()
      const isTestedNow = isTested(pages, before)
      return (
        <>
          <DialogHeader
            title={text(findControlView(type)?.name ?? 'FORM.UNKNOWN_CONTROL')}
            submit={text(isNew ? 'FORM_VIEW.ADD' : 'BUTTONS.SAVE')}
          />
          <DialogContent>
            <Form of={form} onSubmit={() => $dialog.submit()}>
              {renderFailure()}
              <SettingsOfType key={type} type={type} control$={control$} list$={props.list$} />
              <div class="tavrik-form-pair">
                <Field label={text('FORM_VIEW.TYPE')}>
                  <Select
                    value={type as ControlTypeName}
                    options={controlTypeNames.flatMap(value => {
                      const view = findControlView(value)
                      return view ? [{ value, title: text(view.name) }] : []
                    })}
                    onChange={chooseType}
                  />
                </Field>
                {isInputControl({ type }) && drawField()}
              </div>
              <FormErrorMessage message$={noField$} />
              {!isNew && (
                <div class="tavrik-form-foot">
                  <Button kind="quiet-danger" disabled={isTestedNow} onPress={() => remove()}>
                    {text('FORM_VIEW.DELETE_QUESTION')}
                  </Button>
                  {isTestedNow && <span class="ui-field__hint">{text('FORM_VIEW.QUESTION_IS_TESTED')}</span>}
                </div>
              )}
            </Form>
          </DialogContent>
        </>
      )
    }
  },
)

import { component } from '#client/core'

const SettingsOfType = component<ControlSettingsProps & { type: string }>(
  'tavrikFormViewSettingsControl',
  ({ type$, control$, list$ }, scope) => {
    const view = findControlView(peek(type$))
    const loading = load(scope, async () => ({ Settings: await view?.Settings() }))
    return () => (
      <Loaded of={loading}>
        {({ Settings }: { Settings?: FunctionComponent<ControlSettingsProps> }) =>
          Settings && <Settings control$={control$ as never} list$={list$} />
        }
      </Loaded>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    EditFormControlDialog: typeof EditFormControlDialog
  }
}
