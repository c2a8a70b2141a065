/** How the values of entries are shown and edited, field type by field type. */
import type texts from '#localization/en/controls.json'

export { CategoriesEdit } from './categories/categories-edit'
export { CategoriesEditor } from './categories/categories-editor'
export { findCategories, findOfferedCategories } from './categories/find-categories'
export { addLabels, type FilledField, findNewLabels } from './categories/new-labels'
export { explainDone } from './categories/only-done'
export { CellContextContext, cellContextAround, makeCellContext } from './cell-context'
export { ControlService } from './control-service'
export { getDateFilterOptions } from './date/date-filter-options'
export { type DateEditResult, dateValueOf, toDialogDates, toFieldValue } from './date/date-result'
export { DURATION_UNITS, type DurationUnitOption, getReminderClassNames, nameOfUnit } from './date/duration-texts'
export { followDays, type ReaderDays } from './date/follow-days'
export { followNow } from './date/follow-now'
export { formatDay } from './date/format-day'
export { followGreeting } from './date/greeting'
export { getLastDay, getNearDate } from './date/near-date'
export { CellEditor, type CellEditorProps, type EditorPlace } from './edit/cell-editor'
export { type CellTyping, type CellTypingHost, type EditEnd, makeCellTyping } from './edit/cell-typing'
export { type EditModeParameters, enterControlEditMode } from './edit/enter-control-edit-mode'
export { leaveByTabBehindFields } from './edit/leave-by-tab'
export { offerArchivedText, offerReplacedText } from './edit/line-draft'
export { EntryCellContent } from './entry-cell-content'
export { FieldInput } from './field-input'
export {
  type CellContext,
  type CellProps,
  type FieldInputProps,
  type FieldSettingsProps,
  type FieldValue,
  type FieldView,
  linksFor,
  type RowProps,
  readValue,
  valuesFor,
} from './field-view'
export { fieldViewOf } from './field-views'
export { explainFormulaGap } from './formula-gap'
export { latest } from './latest'
export { followPermission } from './permission'
export { describeAbsence } from './persons/absence'
export type { AddListMemberInput } from './persons/select-person.dialog'
export { assignPerson, withPerson } from './persons/with-person'
export { makeReadableColumns, type ReadableColumn, type ReadCells } from './read-cells'
export { makeEntrySummary } from './references/entry-summary'
export { findChildList, followChildList } from './references/find-child-list'
export { followEntries, isReadable, type ReferencedEntry } from './references/load-entries'
export { ReminderOffsetControl } from './reminders/reminder-offset-control'
export type { ReminderDialogInput } from './reminders/reminder-service'
export type { ReminderTemplateDialogInput } from './reminders/reminder-template-service'
export { AddLine } from './rows/add-line'
export { ElementControlRows, loadElementControlRows } from './rows/element-control-rows'
export { Property, PropertyValue } from './rows/property'
export { findServerId } from './server-id'
export { Choice } from './settings/choice'
export { ElementSettings } from './settings/element-settings'
export { FieldPair } from './settings/field-pair'
export { rebaseSettings } from './settings/rebase-settings'
export { markText } from './text/marked-text'
export { toPlainText } from './text/plain-text'
export { valuesOfPlainText } from './text/text-value'
export { type TextUploads, uploadIntoSettings, uploadIntoText } from './text/upload-into-text'
export { type ElementsTextTemplates, writeElement } from './text-templates'
export { getCopiedText, getValueText } from './value-text'

declare module '#client/core' {
  interface Texts extends ControlTexts {}
}
type ControlTexts = typeof texts
