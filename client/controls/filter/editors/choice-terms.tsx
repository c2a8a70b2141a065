/** Terms whose values are few: a tick, a level. They mean something from the moment that they are there. */

import { range } from 'es-toolkit'
import { component, peek, text } from '#client/core'
import { Select } from '#client/ui'
import { setTermValues, type TermEditorProps } from '../term-changes'

export const CheckboxFilter = component<TermEditorProps>('mobrinUiCheckboxFilter', ({ filter$, term$ }, scope) => {
  const set = (checked: 'selected' | 'notSelected') =>
    setTermValues({ filter: peek(filter$), term: peek(term$) }, { checked }, true)
  if (!peek(term$).checked) scope.after(0, () => set('notSelected'))
  return () => (
    <Select
      label={text('FILTERS.VALUE')}
      value={term$.getValue().checked ?? 'notSelected'}
      options={[
        { value: 'selected', title: text('CONTROLS.CHECKBOX.FILTER_CHECKED') },
        { value: 'notSelected', title: text('CONTROLS.CHECKBOX.FILTER_UNCHECKED') },
      ]}
      onChange={set}
    />
  )
})

const deepestLevel = 9

export const HierarchyFilter = component<TermEditorProps>('mobrinUiHierarchyFilter', ({ filter$, term$ }, scope) => {
  const set = (level: number) => setTermValues({ filter: peek(filter$), term: peek(term$) }, { level }, true)
  if (peek(term$).level === undefined) scope.after(0, () => set(0))
  return () => (
    <Select
      label={text('FILTERS.VALUE')}
      value={Number(term$.getValue().level ?? 0)}
      options={range(deepestLevel + 1).map(level => ({
        value: level,
        title: level ? text('CONTROLS.HIERARCHY.FILTER_LEVEL', { level }) : text('CONTROLS.HIERARCHY.FILTER_ROOT'),
      }))}
      onChange={set}
    />
  )
})
