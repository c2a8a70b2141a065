/** Building a filter: its terms, and what can be done with the whole. */
import './filter-dialogs.css'
import { AddFilterTermDialog, addFilterTerm, FilterTerms } from '#client/controls/filter'
import { component, directive, text } from '#client/core'
import type { FilterElement, ListFilter, ListFilterTerm } from '#client/filters'
import { Button, DialogToggle, Notice } from '#client/ui'
import type { List } from '#contract/lists'
import { isMultiLevelFilter } from '#shared/filters/filter-tree'

const valuePauseMs = 50
const maxValueWaitMs = 3000

interface FilterEditorProps {
  filter: ListFilter
  list?: List
  listElements: readonly FilterElement[]
  dialogContainerKey?: string
  /** False where the term on all fields at once makes no sense. */
  hasSearchTerm?: boolean
  /** Without it there is nothing to clear. */
  onClear?: () => void
  /** Without it the filter is not offered to be saved. */
  onSaved?: (filter: ListFilter) => void
  canSave?: boolean
  canClear?: boolean
}

export const FilterEditor = component<FilterEditorProps>('tavrikCreateFilter', (props, scope) => {
  const { filter$, list$, listElements$, dialogContainerKey$, hasSearchTerm$, canSave$, canClear$, onClear, onSaved } =
    props
  const dialogs = scope.service('TavrikUiDialogService')
  const addTerm = () =>
    AddFilterTermDialog(dialogs, {
      elements: listElements$.getValue(),
      includeTermToFilterAllElements: hasSearchTerm$.getValue() !== false,
    })
  let foot: HTMLElement | undefined
  const isFoot = directive((element: HTMLElement): undefined => {
    foot = element
  })
  /** Whoever adds one goes on with its value: text fields take the focus by themselves. */
  function add(option: Parameters<typeof addFilterTerm>[1]): void {
    addFilterTerm(filter$.getValue(), option)
    scope.after(0, () => goOnAtValue(maxValueWaitMs))
  }
  /** The first one of its kind has to be fetched. By then people may be elsewhere. */
  function goOnAtValue(timeLeft: number): void {
    const value = [...(foot?.parentElement?.querySelectorAll('.tavrik-term__value') ?? [])].at(-1)
    const control = value?.querySelector<HTMLElement>('button, select, input')
    const isElsewhere = timeLeft < maxValueWaitMs && !document.activeElement?.matches('body, .tavrik-ui-dialog')
    if (isElsewhere || value?.contains(document.activeElement)) return
    if (control) control.focus()
    else if (timeLeft > 0) scope.after(valuePauseMs, () => goOnAtValue(timeLeft - valuePauseMs))
  }
  function replace(term: ListFilterTerm, option: Parameters<typeof addFilterTerm>[1]): void {
    filter$.getValue().removeTerms([term])
    add(option)
  }
  const save = () => dialogs.createDialog('SaveFilterDialog', { filter: filter$.getValue() }, { mode: 'dropdown' })
  return () => {
    const filter = filter$.getValue()
    const isActive = filter.getTotal() > 0
    return (
      <>
        <FilterTerms
          filter={filter}
          list={list$.getValue()}
          dialogContainerKey={dialogContainerKey$.getValue()}
          chooseField={addTerm}
          onField={replace}
        />
        {isMultiLevelFilter(filter.buildFilterCriteria()) && (
          <Notice icon="info-circle">{text('FILTERS.HAS_INNER_TERMS')}</Notice>
        )}
        <footer class="tavrik-filter-editor__foot" ref={isFoot}>
          <DialogToggle opens={addTerm} onResult={add}>
            <Button kind="quiet" icon="plus">
              {text('FILTERS.ADD_TERM')}
            </Button>
          </DialogToggle>
          {/* They go to the next line together. */}
          <span class="ui-line ui-push">
            {canClear$.getValue() && (
              <Button kind="quiet" disabled={!filter.findTerms().length} onPress={onClear}>
                {text('FILTERS.CLEAR')}
              </Button>
            )}
            {canSave$.getValue() && (
              <DialogToggle opens={save} onResult={onSaved} isDisabled={!isActive}>
                <Button disabled={!isActive}>{text('FILTERS.SAVE_FILTER')}</Button>
              </DialogToggle>
            )}
          </span>
        </footer>
      </>
    )
  }
})
