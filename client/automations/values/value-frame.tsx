import './values.css'
import type { ComponentChildren } from 'preact'
import { fieldViewOf } from '#client/controls'
import { text } from '#client/core'
import { Button, Icon, iconOf, Segments } from '#client/ui'
import type { ListElement } from '#contract/lists'
import type { ExpressionContext } from '#shared/automations/build'
import type { ExpressionNode } from '#shared/expressions/nodes'

/** What the editor of one value gets. It builds a new node for each change, and never touches the one that it was given. */
export interface ValueEditorProps {
  element: ListElement
  expression: ExpressionNode | null | undefined
  context: ExpressionContext
  onUpdate: (value: ExpressionNode) => void
  onRemove: () => void
}

interface ValueFrameProps {
  /** Absent: the list has this field no more. */
  element?: ListElement
  onRemove: () => void
  /** Between the name and the way to remove it. */
  kind?: ComponentChildren
  children: ComponentChildren
}

/** A field that an action sets: its name above, its value below. */
export function ValueFrame({ element, onRemove, kind, children }: ValueFrameProps) {
  const name = element?.name ?? text('LIST_ADD_ONS.ICAL_LINK.UNKNOWN_ELEMENT')
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't lay out its legend beside other pieces
    <div class="tavrik-automation-value" role="group" aria-label={name}>
      <div class="tavrik-automation-value__head">
        <Icon name={(element && iconOf(fieldViewOf(element).iconClassNames)) ?? 'alert-triangle'} />
        <span class="ui-field__label ui-truncate" dir="auto">
          {name}
        </span>
        <span class="ui-push" />
        {kind}
        <Button kind="quiet" size="s" icon="x" label={text('AUTOMATIONS.REMOVE_VALUE', { name })} onPress={onRemove} />
      </div>
      {children}
    </div>
  )
}

/** Whether a value is always the same or taken from the run. */
export const ExpressionTypeSettings = ({
  isStatic,
  onChange,
}: {
  isStatic: boolean
  onChange: (isStatic: boolean) => void
}) => (
  <Segments
    label={text('AUTOMATIONS.KIND_OF_VALUE')}
    value={isStatic}
    options={(['STATIC', 'DYNAMIC'] as const).map(type => ({
      value: type === 'STATIC',
      title: text(`EXPRESSION_TYPE_${type}_TITLE`),
      hint: text(`EXPRESSION_TYPE_${type}_DESCRIPTION`),
    }))}
    onChange={onChange}
  />
)
