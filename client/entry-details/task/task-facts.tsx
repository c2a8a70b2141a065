import './task-facts.css'
import type { ComponentChildren } from 'preact'
import { ElementControlRows, readValue } from '#client/controls'
import { component, type Observable, peek, text } from '#client/core'
import { Icon } from '#client/ui'
import type { ListElement } from '#contract/lists'
import { typeNameOf } from '#shared/entries/rules'
import type { DetailsState } from '../details-state'
import { RepetitionValue } from '../recurrence/repetition-value'
import { RemindersValue } from '../reminders/reminders-value'

interface TaskFactsProps {
  state: DetailsState
  /** Those that stand side by side, by what they are for. */
  assignments: ListElement | undefined
  dueDate: ListElement | undefined
  stage: ListElement | undefined
  tags: ListElement | undefined
  createTags: () => Promise<unknown>
}

const Fact = ({ name, children }: { name: string; children: ComponentChildren }) => (
  <div class="tavrik-fact">
    <dt>{name}</dt>
    <dd>{children}</dd>
  </div>
)

/** Who, when, how often and the reminder, side by side under the title of a task. */
export const TaskFacts = component<TaskFactsProps>('tavrikTaskFacts', (props, scope) => {
  const { state$, assignments$, dueDate$, stage$, tags$, createTags } = props
  const { list$, listEntry$, allElements$, canUpdate$, canChangeFields$ } = peek(state$)
  const isReadOnly$ = scope.ComputedObservableValue(() => !canUpdate$.getValue())
  /** Of what is not due but has another date, such as an evening of a course, the user chooses the date that repeats. */
  const repeatedDate$ = scope.ComputedObservableValue(() => {
    const dueDate = dueDate$.getValue()
    const dates = allElements$
      .getValue()
      .filter(element => typeNameOf(element) === 'Date' && readValue(listEntry$.getValue(), element, 'date'))
    return dates.length === 0 || (dueDate && dates.includes(dueDate)) ? dueDate : undefined
  })

  /** Whoever asks for tags wants to choose one. */
  let areTagsWanted = false
  async function beginWithTags(): Promise<void> {
    areTagsWanted = true
    try {
      await createTags()
    } catch {
      // The shell has said why.
      areTagsWanted = false
    }
  }
  const drawField = (element$: Observable<ListElement | undefined>, opensPicker?: 'always') => {
    const element = element$.getValue()
    if (!element) return null
    return (
      <Fact name={element.name}>
        <ElementControlRows
          list$={list$}
          element={element}
          entry$={listEntry$}
          isReadOnly$={isReadOnly$}
          opensPicker={opensPicker}
        />
      </Fact>
    )
  }
  const isGuest = scope.service('AuthenticationService').isGuest()
  return () => (
    <dl class="tavrik-facts">
      {drawField(assignments$)}
      {drawField(dueDate$)}
      <Fact name={text('RECURRENCE.REPEAT')}>
        <RepetitionValue state={state$.getValue()} dateElement={repeatedDate$.getValue()} hasIcon />
      </Fact>
      {!isGuest && (
        <Fact name={text('REMINDERS.REMINDER')}>
          <RemindersValue state={state$.getValue()} dateElement={dueDate$.getValue()} hasIcon />
        </Fact>
      )}
      {drawField(stage$)}
      {drawField(tags$, areTagsWanted ? 'always' : undefined)}
      {!tags$.getValue() && canChangeFields$.getValue() && (
        <Fact name={text('TASK_TAGS')}>
          <button type="button" class="ui-property__value" onClick={() => void beginWithTags()}>
            <Icon name="tag" />
            <span class="tavrik-control-empty-message">{text('TASK_DETAILS.ADD_TAGS')}</span>
          </button>
        </Fact>
      )}
    </dl>
  )
})
