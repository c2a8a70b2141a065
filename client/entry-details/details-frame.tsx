import './details-frame.css'
import type { ComponentChildren } from 'preact'
import { component, directive, ObservableValue } from '#client/core'
import { arrivesByKeys } from '#client/lists'
import { DynamicComponent, findElement } from '#client/shell'
import { Loaded, SkeletonRows } from '#client/ui'
import { ArchivedNotice } from './archived-notice'
import type { DetailsState } from './details-state'
import { EntryDetailsDialogHeader } from './header/entry-details-dialog-header'

interface DetailsFrameProps {
  state: DetailsState
  /** The title: it stands there before the fields are known. */
  heading: ComponentChildren
  children: () => ComponentChildren
}

/** Cards, events, notices, and the field in which a selected cell waits for keys. */
const opensByKeys =
  ':is([list-entry-uuid], [data-event], [data-notice]):focus-visible, .tavrik-cell-editor > [data-takes-no-text]'

/** The frame of both details dialogs: a head, the entry at the start, what was said and done at the end. */
export const DetailsFrame = component<DetailsFrameProps>(
  'tavrikDetailsFrame',
  ({ state$, heading$, children }, scope) => {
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
        <div class="tavrik-entry-details__split">
          <div class="tavrik-entry-details__main tavrik-properties ui-scroll" ref={scrolls}>
            {heading$.getValue()}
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
  },
)
