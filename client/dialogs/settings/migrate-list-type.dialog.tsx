/*
 * Converts a list to another kind, after the user has matched its fields and their categories with
 * the parts which that kind needs. The chosen kind determines the schema, and roles$ records which
 * field and which categories fill its parts. The rules for proposing and choosing come from
 * element-roles; this dialog feeds them with the fields from the store and puts their results back
 * into roles$. Fields and categories that are lacking can be created on the way, and are saved at
 * once, before the migration itself is confirmed.
 */
import { Choice, fieldViewOf } from '#client/controls'
import { carryOut, ObservableValue, peek, text } from '#client/core'
import { makeSending } from '#client/shell'
import {
  DialogForm,
  DialogHeader,
  Dot,
  defineDialog,
  Field,
  Icon,
  iconOf,
  makeForm,
  Select,
  selectDialog,
} from '#client/ui'
import type { Category, ElementRoles, List, ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import {
  type CategorySchema,
  type ElementSchema,
  getCategorySchemaForElement,
  getElementSchemaForList,
} from '#shared/lists/element-schema'
import { createUUID } from '#shared/utils/random'
import {
  chooseCategory,
  chooseElement,
  isComplete,
  offeredCategories,
  proposeRoles,
  selectableFor,
} from './element-roles'

/** Makes a list one of another kind: the user says which fields play which part there. */
export const MigrateListTypeDialog = defineDialog<{ list: List }>(
  'MigrateListTypeDialog',
  { size: 'medium', isForm: true },
  (props, scope, $dialog) => {
    const list = peek(props.list$)
    const listId = list.id
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const types: readonly string[] = scope.service('AppRules').getMigratableListTypesForApp({ list })
    // Begins with the present kind if it can be chosen, otherwise with the first one offered. The
    // cast needs at least one kind, which the list settings ensure by hiding their row when there
    // is none.
    const selectedType$ = ObservableValue(types.includes(list.resourceType) ? list.resourceType : (types[0] as string))
    const schema$ = scope.ComputedObservableValue(() =>
      getElementSchemaForList({ resourceType: selectedType$.getValue() }),
    )
    const elements$ = ObservableValue<readonly ListElement[]>([])
    // Keyed by the resourceRole of a part. Parts without a field have no key here.
    const roles$ = ObservableValue<ElementRoles>({})
    const form = makeForm(scope)
    const { send, renderFailure } = makeSending(scope)

    // Passes the present roles as the former ones. After a change of kind, a choice survives where
    // the new schema has a part of the same name and the field still suits it; choices for other
    // parts are dropped.
    const propose = () => roles$.setValue(proposeRoles(peek(schema$), peek(elements$), peek(roles$)))
    // Both the first load and later changes arrive here, in whichever order. A proposal is made
    // just when there were no fields before; afterwards the fields are replaced and the user's
    // choices stay untouched.
    function take(elements: readonly ListElement[]): void {
      const isFirst = !peek(elements$).length
      elements$.setValue(elements)
      if (isFirst) propose()
    }
    carryOut(store.elements({ listId }).load().then(take))
    scope.own(store.elements({ listId }).subscribe(({ elements }) => take(elements)))
    scope.own(selectedType$.onChange(propose))

    $dialog.onConfirm(async resolve => {
      // Returning without resolve keeps the dialog open. The errors at the fields show what is
      // still missing.
      if (!form.check() || !isComplete(peek(schema$), peek(roles$))) return
      const migration = store
        .list({ id: listId })
        .migrate({ listType: peek(selectedType$), elementRoles: peek(roles$) })
      // After a failed request the dialog stays open with the choices made, and renderFailure has
      // its place above the fields.
      if (!(await send(migration))) return
      resolve(null)
      // What is open of it has the fields of the former kind.
      if (scope.service('CollectionService').getList()?.id === listId)
        void scope.service('TavrikUrlService').leaveEntryStateIfNeeded()
    })

    async function createElement({ elementcategory, resourceRole, translateId }: ElementSchema): Promise<ListElement> {
      // A part that needs categories gets them together with its new field, numbered from 1: the
      // first in the schema has index 0 and sortOrder 1. For a part without a category schema this
      // is undefined, and elementData is left out below.
      const categories = getCategorySchemaForElement({ resourceRole })?.map((part, index) => ({
        uuid: createUUID(),
        name: text(part.translateId),
        colorHex: part.colorHex,
        sortOrder: index + 1,
      }))
      const creation = store.elements({ listId }).create({
        name: text(translateId),
        elementcategory: elementcategoriesByName[elementcategory].id,
        ...(categories && { elementData: { predefinedCategories: categories } }),
      })
      // Waits for the server, so that a field it refused is never offered or given a part.
      const created = await store.dispatch(creation, { waitForServerResponse: true })
      // The subscription above may have brought the new field during the wait. Without the check
      // it would then be listed twice.
      if (!peek(elements$).some(({ uuid }) => uuid === created.uuid)) elements$.setValue([...peek(elements$), created])
      return created
    }

    // Undefined when the part has no field, and also when the field chosen is no longer among
    // those of the list.
    const elementOf = ({ resourceRole }: ElementSchema) =>
      elements$.getValue().find(({ uuid }) => uuid === roles$.getValue()[resourceRole]?.elementUUID)

    // The outer call happens while drawing, the inner one when the choice is opened. The options
    // are thus the fields known at that moment, including those created since the last drawing.
    const SelectElementDialog = (part: ElementSchema) => () =>
      selectDialog<ListElement>(
        dialogs,
        {
          titleTranslateId: part.translateId,
          options: selectableFor(part, peek(elements$)),
          initialOption: elementOf(part),
          key: 'uuid',
          displayKey: 'name',
          nullable: part.optional,
          getIconClassNamesForOption: element => fieldViewOf(element).iconClassNames,
          createOption: () => createElement(part),
        },
        { mode: 'dropdown' },
      )

    async function createCategory(element: ListElement, part: CategorySchema): Promise<Category> {
      // Made here and not left to the server, so that the new category can be picked out of the
      // answer by it.
      const uuid = createUUID()
      // The update carries the full array, so the present categories are repeated, deprecated ones
      // too. Sending the new one alone would leave the others out.
      const predefinedCategories = [
        ...(element.elementData?.predefinedCategories ?? []),
        { uuid, name: text(part.translateId), colorHex: part.colorHex },
      ]
      const accessor = store.element({ listId, uuid: element.uuid })
      const updated = await store.dispatch(
        accessor.update({ elementData: { ...element.elementData, predefinedCategories } }),
        { waitForServerResponse: true },
      )
      // The categories on offer are read from the fields in elements$, so the changed field has to
      // replace its older copy there. As there are fields already, take makes no new proposal.
      take(peek(elements$).map(each => (each.uuid === updated.uuid ? updated : each)))
      return updated.elementData?.predefinedCategories?.find(category => category.uuid === uuid) as Category
    }

    const SelectCategoryDialog = (element: ListElement, part: CategorySchema, present: Category | undefined) => () =>
      selectDialog<Category>(
        dialogs,
        {
          title: element.name,
          options: offeredCategories(element),
          initialOption: present,
          key: 'uuid',
          displayKey: 'name',
          drawIconForOption: ({ colorHex }) => <Dot color={colorHex} />,
          createOption: () => createCategory(element, part),
        },
        { mode: 'dropdown' },
      )

    function renderCategories(part: ElementSchema, element: ListElement) {
      const chosen = roles$.getValue()[part.resourceRole]?.categoryRoles ?? {}
      return getCategorySchemaForElement(part)?.map(category => {
        // Looks among the offered categories alone. One that was chosen and has been deprecated
        // since is shown as missing.
        const present = offeredCategories(element).find(
          ({ uuid }) => uuid === chosen[category.resourceRole]?.categoryUUID,
        )
        return (
          <Field
            key={category.resourceRole}
            label={text('MIGRATE_LIST_TYPE.CATEGORY', { category: text(category.translateId) })}
            error={present ? undefined : text('MIGRATE_LIST_TYPE.CATEGORY_MISSING')}
          >
            <Choice<Category>
              opens={SelectCategoryDialog(element, category, present)}
              onResult={picked =>
                roles$.setValue(chooseCategory(peek(roles$), part.resourceRole, category.resourceRole, picked))
              }
            >
              {present && <Dot color={present.colorHex} />}
              {present?.name ?? text('NO_SELECTION')}
            </Choice>
          </Field>
        )
      })
    }

    function renderPart(part: ElementSchema) {
      const element = elementOf(part)
      // Taken from the kind of field that the part asks for, not from the field chosen, so it is
      // there before anything is selected.
      const icon = iconOf(
        fieldViewOf({ elementcategory: elementcategoriesByName[part.elementcategory].id }).iconClassNames,
      )
      // An empty part is an error unless it is optional. Its categories are asked for once it has
      // a field, because they are chosen from that field.
      return (
        <>
          <Field
            key={part.resourceRole}
            label={text(part.translateId)}
            error={element || part.optional ? undefined : text('MIGRATE_LIST_TYPE.FIELD_MISSING')}
          >
            <Choice<ListElement | null>
              opens={SelectElementDialog(part)}
              onResult={picked => roles$.setValue(chooseElement(peek(roles$), part, picked))}
            >
              {icon && <Icon name={icon} />}
              {element?.name ?? text('NO_SELECTION')}
            </Choice>
          </Field>
          {element && renderCategories(part, element)}
        </>
      )
    }

    return () => (
      <>
        <DialogHeader title={text('MIGRATE_LIST_TYPE')} submit={text('ELEMENT_SETTINGS.CONVERT')} />
        <DialogForm of={form}>
          {renderFailure()}
          <Field label={text('MIGRATE_LIST_TYPE')}>
            <Select
              value$={selectedType$}
              options={types.map(value => ({ value, title: text('LIST', { listType: value }) }))}
            />
          </Field>
          {schema$.getValue().map(renderPart)}
        </DialogForm>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    MigrateListTypeDialog: typeof MigrateListTypeDialog
  }
}
