/** Terms that look for what somebody types. */
import { component, text } from '#client/core'
import { Field, Input, NumberInput } from '#client/ui'
import { notationOfField } from '#shared/exchange/read-number'
import { boundsFor, numberOf, setTermValues, type TermEditorProps } from '../term-changes'

const editTyped = (name: string, key: 'text' | 'link') =>
  component<TermEditorProps>(name, ({ filter$, term$ }) => () => {
    const filter = filter$.getValue()
    const term = term$.getValue()
    function change(typed: string): void {
      // As in the search beside it: "canada" is to find Cañada.
      if (key === 'text') term.ignoresAccents = true
      setTermValues({ filter, term }, { [key]: typed }, typed !== '')
    }
    return (
      <Input value={term[key] ?? ''} onChange={change} label={text('FILTERS.VALUE')} clearable autofocus={!term[key]} />
    )
  })

export const TextfieldFilter = editTyped('mobrinUiTextfieldFilter', 'text')
export const LinkFilter = editTyped('mobrinUiLinkFilter', 'link')

/** Holds the number, whatever marks it was typed with, and read as in the cells of its field. */
export const NumbertextfieldFilter = component<TermEditorProps>(
  'mobrinUiNumbertextfieldFilter',
  ({ filter$, term$ }) =>
    () => {
      const filter = filter$.getValue()
      const term = term$.getValue()
      const set = (number: number | null) =>
        setTermValues({ filter, term }, boundsFor(term.modus, number), number !== null)
      return (
        <Field label={text('FILTERS.VALUE')} isLabelHidden showErrors>
          <NumberInput
            value={numberOf(term)}
            onChange={set}
            autofocus={numberOf(term) === null}
            {...notationOfField(term.element)}
          />
        </Field>
      )
    },
)
