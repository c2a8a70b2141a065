import './settings.css'
import type { ComponentChildren, VNode } from 'preact'
import { component } from '#client/core'
import { type Dialog, DialogToggle, fieldAround, Icon } from '#client/ui'

interface ChoiceProps<Result> {
  /** Asked at every press. */
  opens: () => Dialog<Result>
  onResult: (result: Result) => void
  isDisabled?: boolean
  children?: ComponentChildren
}

/** Looks like a field, and opens a dialog to choose from. For choices with an icon, a colour or a search. */
export const Choice = component<ChoiceProps<unknown>>('tavrikChoice', (props, scope) => {
  const field = fieldAround(scope)
  return () => (
    <DialogToggle opens={props.opens} onResult={props.onResult} isDisabled={props.isDisabled$.getValue()}>
      <button
        type="button"
        class="ui-input tavrik-choice"
        disabled={props.isDisabled$.getValue()}
        id={field?.id}
        aria-describedby={field?.noteId}
        aria-invalid={field?.isInvalid$.getValue()}
      >
        {props.children$.getValue()}
        {!props.isDisabled$.getValue() && <Icon name="selector" />}
      </button>
    </DialogToggle>
  )
}) as <Result>(props: ChoiceProps<Result>) => VNode
