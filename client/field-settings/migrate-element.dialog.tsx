import { ElementSettings } from '#client/controls'
import { joinNames, ObservableValue, peek, text } from '#client/core'
import { makeSending } from '#client/shell'
import {
  Checkbox,
  DialogForm,
  DialogHeader,
  defineDialog,
  Field,
  makeForm,
  NameField,
  Notice,
  Select,
  TextField,
} from '#client/ui'
import type { MigratedElement, MigrationParameters } from '#contract/elements'
import type { List, ListElement } from '#contract/lists'
import type { Elementcategory } from '#shared/elements/element-categories'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { reasonToKeepElement } from '#shared/elements/reason-to-keep'
import { isListSomeKindOfTaskList } from '#shared/lists/resource-types'
import { describeLosses } from './confirm-archiving'
import { DateMigrationSettings } from './date-migration-settings'
import { findConversionTargets, settingsOfNewField } from './element-types'
import type { TypedWords } from './field-commands'

interface MigrateElementInput {
  list: List
  element: ListElement
  /** What the new field is called to begin with, instead of the words of the old one. */
  typed?: TypedWords
}

/** A field of another type with the same values, as far as they can be read. The old one stays, or is archived. */
export const MigrateElementDialog = defineDialog<MigrateElementInput>(
  'MigrateElementDialog',
  { size: 'medium', isForm: true },
  (props, scope, $dialog) => {
    const old = peek(props.element$)
    const accessor = scope.service('TavrikStore').element({ listId: old.listId, uuid: old.uuid })
    const targets = findConversionTargets(old)
    const canArchive = !reasonToKeepElement({ list: peek(props.list$), element: old })
    /** Into which list names are to go has to be chosen: customers would become orders in the open one. */
    const startWith = (type: Elementcategory | undefined): ListElement => {
      const settings = type && settingsOfNewField(type, null)
      // Days that were texts, such as those of receipts, are deadlines only where something can be done.
      const isRecord = type?.name === 'Date' && !isListSomeKindOfTaskList(peek(props.list$))
      return {
        ...old,
        ...settings,
        ...(isRecord && { elementData: { ...settings?.elementData, highlightOverdue: false } }),
      }
    }
    const typed = peek(props.typed$)
    const name$ = ObservableValue(typed?.name.trim() || old.name)
    const description$ = ObservableValue(typed?.description ?? old.description ?? '')
    const element$ = ObservableValue(startWith(targets[0]))
    const parameters$ = ObservableValue<MigrationParameters>({})
    const archivesOld$ = ObservableValue(false)
    const losses$ = ObservableValue.fromPromise(describeLosses(scope, old), '')
    /** The new field is there, whatever becomes of the old one: pressing again makes no second. */
    const isConverted$ = ObservableValue(false)
    const unread$ = ObservableValue<MigratedElement['unread']>(undefined)
    const form = makeForm(scope)
    const { send, renderFailure } = makeSending(scope)
    const toasts = scope.service('ToastService')

    $dialog.onConfirm(async resolve => {
      if (!targets.length || !form.check()) return
      if (!peek(isConverted$)) {
        const { elementcategory, elementData, businessData } = peek(element$)
        const converted = await send(
          accessor.migrate({
            newElementPrototype: {
              name: peek(name$).trim(),
              description: peek(description$).trim(),
              elementcategory,
              elementData,
              businessData,
            },
            migrationParameters: peek(parameters$),
          }),
        )
        if (!converted) return
        isConverted$.setValue(true)
        const { unread } = converted.result
        // Before the old field goes: it alone still says this.
        if (unread) return unread$.setValue(unread)
      }
      const archivesOld = canArchive && peek(archivesOld$)
      if (archivesOld && !(await send(accessor.deprecate()))) return
      resolve(null)
      // Behind this dialog people mostly find the settings of the old field, as they were.
      toasts.success(text('ELEMENT_SETTINGS.CONVERTED_TOAST', { name: peek(name$).trim() }), {
        message: canArchive && !archivesOld ? text('ELEMENT_SETTINGS.OLD_STAYS') : undefined,
      })
    })

    function select(id: number): void {
      parameters$.setValue({})
      element$.setValue(startWith(targets.find(type => type.id === id)))
    }

    function renderFields() {
      const { elementcategory, elementData } = element$.getValue()
      return (
        <>
          <NameField value$={name$} />
          <TextField label={text('ELEMENT_SETTINGS.DESCRIPTION')} value$={description$} />
          <Field label={text('ELEMENT_SETTINGS.TYPE')}>
            <Select
              value={elementcategory as number}
              options={targets.map(({ id, translateId }) => ({ value: id, title: text(translateId) }))}
              onChange={select}
            />
          </Field>
          {elementcategory === elementcategoriesByName.Date.id && <DateMigrationSettings parameters$={parameters$} />}
          <ElementSettings key={elementcategory} list$={props.list$} element$={element$} occasion="converting" />
          {elementcategory === elementcategoriesByName.References.id && elementData?.allowCreation !== false && (
            <p class="ui-field__hint">{text('ELEMENT_SETTINGS.MISSING_ARE_MADE')}</p>
          )}
        </>
      )
    }

    const wordOfSubmit = () => {
      if (!isConverted$.getValue()) return 'ELEMENT_SETTINGS.CONVERT'
      return archivesOld$.getValue() ? 'BUTTONS.DEPRECATE' : 'BUTTONS.OK'
    }
    function renderUnread() {
      const unread = unread$.getValue()
      if (!unread) return null
      const { count, examples } = unread
      return (
        <Notice kind="warning" isAnswer>
          {/* Such as "48 Pkg.", at the end of a sentence. */}
          {text('ELEMENT_SETTINGS.UNREAD', { count, examples: joinNames(examples).replace(/\.$/, '') })}
        </Notice>
      )
    }

    return () => (
      <>
        <DialogHeader title={text('MIGRATE_ELEMENT', { elementName: old.name })} submit={text(wordOfSubmit())} />
        <DialogForm of={form}>
          {renderFailure()}
          {!targets.length && <Notice>{text('ELEMENT_SETTINGS.CANNOT_CONVERT')}</Notice>}
          {isConverted$.getValue() && <Notice>{text('ELEMENT_SETTINGS.CONVERTED')}</Notice>}
          {renderUnread()}
          {targets.length > 0 && !isConverted$.getValue() && renderFields()}
          {canArchive && (
            <Checkbox value$={archivesOld$}>{text('ELEMENT_SETTINGS.ARCHIVE_OLD', { element: old.name })}</Checkbox>
          )}
          {archivesOld$.getValue() && losses$.getValue() && <Notice>{losses$.getValue()}</Notice>}
        </DialogForm>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    MigrateElementDialog: typeof MigrateElementDialog
  }
}
