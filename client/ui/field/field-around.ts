/** How a control learns of the field that it stands in, and the field of its control. */
import { defineContext, type Observable, type Scope } from '#client/core'

export interface FieldAround {
  /** For the control's element, so that the field's name is its name. */
  readonly id: string
  /** The element that holds the error or the hint, for `aria-describedby`. */
  readonly noteId: string
  readonly isInvalid$: Observable<boolean>
  readonly isRequired$: Observable<boolean>
  follow(control: ControlState): void
}

/** What a control tells of itself. One that is made of another adds to what that one tells. */
export interface ControlState {
  isEmpty$?: Observable<boolean>
  /** What is wrong with its value, besides that it is missing. */
  problem$?: Observable<string | undefined>
}

export const FieldContext = defineContext<FieldAround>('field')

/** The field around a control, if there is one. */
export const fieldAround = (scope: Scope): FieldAround | undefined => scope.find(FieldContext)

/** What a control's element says of its field. */
export const attributesFrom = (field: FieldAround | undefined) =>
  field && {
    id: field.id,
    'aria-describedby': field.noteId,
    'aria-invalid': field.isInvalid$.getValue(),
    'aria-required': field.isRequired$.getValue(),
  }
