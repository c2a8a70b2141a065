/** How the values of entries are shown and edited, field type by field type. */
import type texts from '#localization/en/controls.json'

export { ControlService } from './control-service'
export { canEditInline, type EditModeParameters, enterControlEditMode } from './edit/enter-control-edit-mode'
export { EntryCellContent } from './entry-cell-content'
export type { CellContext, CellProps, FieldView } from './field-view'
export { fieldViewOf } from './field-views'
export { makeReader } from './reader'

declare module '#client/core' {
  interface Texts extends ControlTexts {}
}
type ControlTexts = typeof texts
