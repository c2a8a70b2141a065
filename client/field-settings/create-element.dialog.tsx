import './field-settings.css'
import { isEqual } from 'es-toolkit'
import { ElementSettings, FieldPair } from '#client/controls'
import { carryOut, directive, ifRefused, ObservableValue, peek, text } from '#client/core'
import { DynamicComponent, makeSending } from '#client/shell'
import {
  DialogContent,
  DialogHeader,
  defineDialog,
  Field,
  Form,
  Icon,
  iconOf,
  isConfirmed,
  makeForm,
  NameField,
  TextField,
} from '#client/ui'
import type { Access } from '#contract/accesses'
import type { List, ListElement } from '#contract/lists'
import { elementRestrictionModes } from '#shared/constants/data-model/access'
import type { Elementcategory } from '#shared/elements/element-categories'
import { findRole } from '#shared/people/roles'
import { createUUID } from '#shared/utils/random'
import {
  type ElementTypeOption,
  getElementTypeOptions,
  settingsOfNewField,
  withoutTakenSingletons,
} from './element-types'
import { TypePicker } from './type-picker'

interface CreateElementInput {
  listId: number
  /** Without it the user chooses among all types. */
  selectableElementcategories?: readonly Elementcategory[]
}

/** A new field. It begins with the choice of its type. */
export const CreateElementDialog = defineDialog<CreateElementInput, ListElement>(
  'CreateElementDialog',
  { size: 'large', isForm: true, submitOnEnter: ({ event }) => event.ctrlKey || event.metaKey },
  (props, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const listId = peek(props.listId$)
    const offered = getElementTypeOptions(peek(props.selectableElementcategories$))
    const list$ = scope.ComputedObservableValue(
      () => scope.service('WorkspacesAndListsLiveCache').allListsById$.getValue()[listId] as List,
    )
    const elements$ = ObservableValue<readonly ListElement[]>([])
    // Until they are there, or when they can't be loaded, every type is offered: the server has the last word.
    carryOut(
      store
        .elements({ listId })
        .load()
        .then(elements => elements$.setValue(elements)),
    )
    const types$ = scope.ComputedObservableValue(() => withoutTakenSingletons(offered, elements$.getValue()))

    const [first] = offered
    if (!first) {
      scope.after(0, () => void $dialog.cancel())
      return () => null
    }
    /** The same at every attempt: one whose answer got lost has made the field all the same. */
    const uuid = createUUID()
    const startWith = ({ elementcategory, buildFormula, isAggregationFormula }: ElementTypeOption): ListElement => {
      const settings = settingsOfNewField(elementcategory, peekOpenList())
      return {
        uuid,
        listId,
        name: '',
        ...settings,
        // It begins as a count.
        ...(isAggregationFormula && { elementData: { ...settings.elementData, format: { name: 'integer' } } }),
        // New entries begin with what the formula gives.
        ...(buildFormula && { formulaData: { expression: buildFormula() }, businessData: {} }),
      } as ListElement
    }
    const peekOpenList = () => scope.service('CollectionService').getList()
    const type$ = ObservableValue(first)
    const element$ = ObservableValue(startWith(first))
    const name$ = ObservableValue(text(first.titleTranslateId))
    const description$ = ObservableValue('')
    const isPicking$ = ObservableValue(offered.length > 1)
    const form = makeForm(scope)
    let typeButton: HTMLElement | undefined
    const isTypeButton = directive<HTMLElement>(element => {
      typeButton = element
      return undefined
    })
    const { send, renderFailure } = makeSending(scope)

    function selectElementType(type: ElementTypeOption): void {
      const typed = peek(name$).trim()
      if (!typed || typed === text(peek(type$).titleTranslateId)) name$.setValue(text(type.titleTranslateId))
      if (type.type !== peek(type$).type) element$.setValue(startWith(type))
      type$.setValue(type)
      form.showErrors$.setValue(false)
      isPicking$.setValue(false)
      typeButton?.focus()
    }
    const isNamed = () => ![text(peek(type$).titleTranslateId), ''].includes(peek(name$).trim())
    /** Whoever has typed nothing goes on to the settings first: nobody has seen them yet. */
    const goOn = () => (peek(isPicking$) && !isNamed() ? isPicking$.setValue(false) : $dialog.submit())

    const hasChanges = () =>
      isNamed() || peek(description$).trim() !== '' || !isEqual(peek(element$), startWith(peek(type$)))
    scope.own(scope.service('TavrikGlobalEventService').confirmUnsavedChangesBeforeUnload(hasChanges))
    const askToSave = () => scope.service('TavrikConfirmService').confirmUnsavedChanges()

    $dialog.setCloseHandler(async ({ isSubmit, reasonToClose, resolve, reject }) => {
      const { clickOutside, backButtonClicked, replacedDetailsDialogs } = $dialog.reasonsToClose
      if (!isSubmit && reasonToClose === clickOutside) return
      // Another page of the same dialog takes its place.
      const isWanted =
        reasonToClose === replacedDetailsDialogs
          ? hasChanges() && (await isConfirmed(askToSave()))
          : isSubmit && reasonToClose !== backButtonClicked
      if (!isWanted) return reject()
      // What is wrong has to be in sight.
      isPicking$.setValue(false)
      if (!form.check()) return
      const { elementcategory, elementData, businessData, formulaData } = peek(element$)
      const sent = await send(
        store.elements({ listId }).create({
          uuid,
          name: peek(name$).trim(),
          description: peek(description$).trim(),
          elementcategory,
          elementData: elementData as object,
          businessData: businessData as object,
          ...(formulaData && { formulaData }),
        }),
      )
      if (sent) resolve(sent.result)
    })

    // Whoever may not see the accesses is rather warned of the public than of single people.
    const accesses$ = scope.AsyncComputedObservableValue(
      [],
      () => store.listAccesses({ listId }).load().catch(ifRefused([])),
      [] as readonly Access[],
    )
    const { ALLOW_LIST, DENY_LIST } = elementRestrictionModes
    const showsOnlyChosen = () =>
      accesses$
        .getValue()
        .some(({ provider, elementRestrictions }) => provider === 'public' && elementRestrictions?.mode === ALLOW_LIST)
    const hidesSome = () =>
      accesses$
        .getValue()
        .some(
          ({ provider, elementRestrictions }) =>
            provider !== 'public' && elementRestrictions?.mode === DENY_LIST && elementRestrictions.elementIds?.length,
        )
    const isPublic = () =>
      !showsOnlyChosen() &&
      findRole(list$.getValue()?.publicAccess?.roleId)?.permissions.includes('getListEntries') === true

    return () => {
      const type = type$.getValue()
      const icon = iconOf(type.iconClassNames)
      return (
        <>
          <DialogHeader title={text('STORE.ACTIONS.CREATE_LIST_ELEMENT')} submit={text('ELEMENT_SETTINGS.ADD')} />
          <DialogContent>
            <Form of={form} onSubmit={goOn}>
              {renderFailure()}
              <FieldPair>
                <NameField value$={name$} autofocus={{ selectText: true }} />
                <Field label={text('ELEMENT_SETTINGS.TYPE')}>
                  <button
                    type="button"
                    class="ui-input tavrik-choice"
                    ref={isTypeButton}
                    aria-expanded={isPicking$.getValue()}
                    onClick={() => isPicking$.setValue(!peek(isPicking$))}
                  >
                    {icon && <Icon name={icon} />}
                    {text(type.titleTranslateId)}
                    <Icon name="selector" />
                  </button>
                </Field>
              </FieldPair>
              {isPicking$.getValue() ? (
                <TypePicker types$={types$} selected={type} onPick={selectElementType} />
              ) : (
                <>
                  {isPublic() && <p class="ui-secondary">{text('ELEMENT_SETTINGS.READ_BY_PUBLIC')}</p>}
                  {hidesSome() && <p class="ui-secondary">{text('ELEMENT_SETTINGS.READ_BY_LIMITED')}</p>}
                  <TextField
                    label={text('ELEMENT_SETTINGS.DESCRIPTION')}
                    placeholder={text('ELEMENT_SETTINGS.DESCRIPTION_PLACEHOLDER')}
                    value$={description$}
                  />
                  {type.buildFormula ? (
                    <DynamicComponent
                      key={type.type}
                      component="tavrik-formula-element-settings"
                      attributes={{ list$, element$, isAggregation: type.isAggregationFormula }}
                    />
                  ) : (
                    <ElementSettings key={type.type} list$={list$} element$={element$} occasion="creating" />
                  )}
                </>
              )}
            </Form>
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CreateElementDialog: typeof CreateElementDialog
  }
}
