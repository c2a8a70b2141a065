import { component, text } from '#client/core'
import { type LineEditor, type RowProps, readValue, valuesFor } from '../field-view'
import { LineField } from '../rows/line-field'
import { PropertyValue } from '../rows/property'
import { makeRowState } from '../rows/row-state'
import { getTextfieldDisplayString, textLine } from './text-value'

const paragraphs: LineEditor = {
  ...textLine,
  placeholder: () => text('CONTROLS.TEXTFIELD.ENTER_A_TEXT'),
  read: (typed, { entry, element }) =>
    typed === (readValue(entry, element, 'text') ?? '') ? null : valuesFor(element, { text: typed }),
}

export const TextfieldElementControlRows = component<RowProps>('tavrikTextfieldElementControlRows', (props, scope) => {
  const { cell$, readOnly$, emptyText } = makeRowState(props, scope)
  return () => {
    const cell = cell$.getValue()
    const type = readValue(cell.entry, cell.element, 'textType')
    const isPlain = !type || type === 'plain'
    return (
      <PropertyValue kind="text" isFixed={readOnly$.getValue()}>
        {isPlain ? (
          <LineField
            cell$={cell$}
            line={paragraphs}
            isMultiline
            shown={getTextfieldDisplayString}
            placeholder={emptyText('CONTROLS.TEXTFIELD.ENTER_A_TEXT')}
            isReadOnly$={readOnly$}
          />
        ) : (
          <p dir="auto">{getTextfieldDisplayString(cell)}</p>
        )}
      </PropertyValue>
    )
  }
})
