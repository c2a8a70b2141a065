/**
 * The page's side of one type of question. A file `<type>/<type>.control.ts` holds it and is found by its name; the rest
 * never asks which type it shows:
 *
 *     export default defineControl('numberInput', {
 *       name: 'ELEMENTCATEGORIES.NUMBER',
 *       description: 'NUMBER_INPUT_CONTROL_DESCRIPTION',
 *       icon: 'number',
 *       Control: () => import('./number-control').then(file => file.NumberControl),
 *       Settings: () => import('./number-settings').then(file => file.NumberControlSettings),
 *     })
 */
import type { FunctionComponent } from 'preact'
import type { Observable, ObservableValue, TextKey } from '#client/core'
import type { IconName } from '#client/ui'
import type { NewEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import type { ControlTypeName, FormControl } from '#shared/forms/controls'

export interface ControlProps {
  /** With its field. */
  control$: Observable<FormControl>
  /** The answers; a question changes its own. */
  entry$: ObservableValue<NewEntry>
}

export interface ControlSettingsProps {
  /** A working copy, with that of its field. The dialog around saves both. */
  control$: ObservableValue<FormControl>
  list$: Observable<List>
}

export interface ControlView {
  type: ControlTypeName
  name: TextKey
  description: TextKey
  icon: IconName
  Control: () => Promise<FunctionComponent<ControlProps>>
  Settings: () => Promise<FunctionComponent<ControlSettingsProps>>
  /** It shows what comes with the other areas. Simple questions do without, so that guests can begin sooner. */
  needsAreas?: true
}

export const defineControl = (type: ControlTypeName, view: Omit<ControlView, 'type'>): ControlView => ({
  type,
  ...view,
})
