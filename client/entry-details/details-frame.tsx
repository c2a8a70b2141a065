import './details-frame.css'
import type { ComponentChildren } from 'preact'
import { component, directive, isTextField, type Observable, ObservableValue, peek } from '#client/core'
import { arrivesByKeys } from '#client/lists'
import { DynamicComponent, findElement } from '#client/shell'
import { Loaded, pastedFiles, SkeletonRows, TaskCheckbox } from '#client/ui'
import type { TaskData } from '#shared/tasks/tasks'
import { ArchivedNotice } from './archived-notice'
import type { DetailsState } from './details-state'
import { EntryDetailsDialogDisplayString } from './display-string'
import { EntryDetailsDialogHeader } from './header/entry-details-dialog-header'
import { LeftValues } from './left-values'
import { makeUpload } from './upload'

interface DetailsFrameProps {
  state: DetailsState
  children: () => ComponentChildren
}

/** It stands there before the fields are known. */
function renderHeading({ list$, listEntry$, allElements$, taskData$, isReadOnly$, input }: DetailsState) {
  return (
    <div class="tavrik-entry-heading">
      {taskData$.getValue() && (
        <TaskCheckbox
          entry$={listEntry$}
          taskData$={taskData$ as Observable<TaskData>}
          list$={list$}
          isReadOnly={isReadOnly$.getValue()}
        />
      )}
      <EntryDetailsDialogDisplayString
        list$={list$}
        entry$={listEntry$}
        elements$={allElements$}
        readOnly$={isReadOnly$}
        beginsEditing={input.beginsWithTitle}
      />
    </div>
  )
}

/** Cards, events, notices, and the field in which a selected cell waits for keys. */
const opensByKeys =
  ':is([list-entry-uuid], [data-event], [data-notice]):focus-visible, .tavrik-cell-editor > [data-takes-no-text]'

/** The frame of both details dialogs: a head, the entry at the start, what was said and done at the end. */
export const DetailsFrame = component<DetailsFrameProps>('tavrikDetailsFrame', ({ state$, children }, scope) => {
  const state = state$.getValue()
  const { list$, listEntry$, loading, input } = state
  const scrollTop$ = ObservableValue(0)
  let main: HTMLElement | undefined
  const scrolls = directive((element: HTMLElement) => {
    main = element
    return scope.listen(element, 'scroll', () => scrollTop$.setValue(element.scrollTop), { passive: true })
  })
  // Beside the page it leaves the focus where it is. Whoever opened it from a card or cell by keys would have to pass
  // all others to come here; Escape leads back.
  const takesKeys = directive((element: HTMLElement) => {
    if (arrivesByKeys() || document.activeElement?.matches(opensByKeys))
      scope.after(0, () => element.closest<HTMLElement>('.tavrik-ui-dialog')?.focus({ preventScroll: true }))
    return undefined
  })
  const upload = makeUpload(scope, state)
  /** A line of words takes no file: what is pasted into it joins the entry, as it does beside the fields. */
  function takeFiles(event: ClipboardEvent): void {
    const isForEntry = isTextField(event.target) && !event.defaultPrevented && !peek(state.isReadOnly$)
    const files = isForEntry ? pastedFiles(event) : []
    if (!files.length) return
    event.preventDefault()
    // Whoever waits for files on the whole page is not meant.
    event.stopPropagation()
    void upload(files)
  }
  const feed = {
    list$,
    listEntry$,
    replyToActivity: input.replyToActivity ?? null,
    scrollDownInitially:
      input.scrollDownInitially ?? scope.service('appConfig').get('EntryDetailsDialog.scrollDownInitially'),
  }
  const hasFeed = input.showActivities !== false && findElement(scope, 'tavrik-entry-feed') !== undefined
  return () => (
    <div class="tavrik-entry-details" ref={takesKeys}>
      <EntryDetailsDialogHeader
        state={state}
        scrollTop$={scrollTop$}
        onTitlePress={() => main?.scrollTo({ top: 0, behavior: 'smooth' })}
      />
      <ArchivedNotice state={state} />
      <LeftValues state={state} />
      <div class="tavrik-entry-details__split">
        <div class="tavrik-entry-details__main tavrik-properties ui-scroll" ref={scrolls} onPaste={takeFiles}>
          {renderHeading(state)}
          <Loaded of={loading} skeleton={<SkeletonRows />}>
            {() => children()}
          </Loaded>
        </div>
        {hasFeed && (
          <aside class="tavrik-entry-details__feed">
            <DynamicComponent component="tavrik-entry-feed" attributes={feed} />
          </aside>
        )}
      </div>
    </div>
  )
})
