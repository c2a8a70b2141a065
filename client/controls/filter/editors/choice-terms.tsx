/** Terms whose values are few: a tick, a level. What somebody adds to a filter has the first of them at once. */
import { range } from 'es-toolkit'
import { component, peek, text } from '#client/core'
import { Select } from '#client/ui'
import { setTermValues, type TermEditorProps } from '../term-changes'

export const CheckboxFilter = component<TermEditorProps>('mobrinUiCheckboxFilter', (props, scope) => {
  const { filter$, term$, canWait$ } = props
  // Undefined stands for all entries. It clears the value and, through the last argument, says
  // that the term has none.
  const set = (checked: 'selected' | 'notSelected' | undefined) =>
    setTermValues({ filter: peek(filter$), term: peek(term$) }, { checked }, checked !== undefined)
  // A term that may not wait needs a value, so it starts with notSelected. The delay of 0 lets the
  // setup end before the term changes.
  if (!peek(term$).checked && !peek(canWait$)) scope.after(0, () => set('notSelected'))
  return () => (
    <Select
      label={text('FILTERS.VALUE')}
      value={term$.getValue().checked}
      options={[
        ...(canWait$.getValue() ? [{ value: undefined, title: text('CONTROLS.ALL_ENTRIES') }] : []),
        { value: 'selected', title: text('CONTROLS.CHECKBOX.FILTER_CHECKED') },
        { value: 'notSelected', title: text('CONTROLS.CHECKBOX.FILTER_UNCHECKED') },
      ]}
      onChange={set}
    />
  )
})

/**
 * The root counts as level 0, so range(maxLevel + 1) offers ten choices, from 0 to 9.
 */
const maxLevel = 9

export const HierarchyFilter = component<TermEditorProps>('mobrinUiHierarchyFilter', (props, scope) => {
  const { filter$, term$, canWait$ } = props
  const set = (level: number | undefined) =>
    setTermValues({ filter: peek(filter$), term: peek(term$) }, { level }, level !== undefined)
  // Compared with undefined because 0 is a real value: a plain truth test would take the root for
  // a term without a level.
  if (peek(term$).level === undefined && !peek(canWait$)) scope.after(0, () => set(0))
  // Number turns a level held as a string into one that equals an option. Undefined is kept apart,
  // since Number(undefined) is NaN and would match none.
  return () => (
    <Select
      label={text('FILTERS.VALUE')}
      value={term$.getValue().level === undefined ? undefined : Number(term$.getValue().level)}
      options={[
        ...(canWait$.getValue() ? [{ value: undefined, title: text('CONTROLS.ALL_ENTRIES') }] : []),
        ...range(maxLevel + 1).map(level => ({
          value: level,
          title: level ? text('CONTROLS.HIERARCHY.FILTER_LEVEL', { level }) : text('CONTROLS.HIERARCHY.FILTER_ROOT'),
        })),
      ]}
      onChange={set}
    />
  )
})
