import './feed.css'
import { followPermission } from '#client/controls'
import { carryOut, component, directive, isTextField, type Observable, ObservableValue, peek, text } from '#client/core'
import { Button } from '#client/ui'
import type { Activity } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { type ActivityFilter, activityModes, activityTypes } from '#shared/constants/data-model/activities'
import { ChatCommentInput } from '../composer'
import { Activities } from './activities'
import { followFeedSettings } from './feed-settings'
import { SelectActivityFilter } from './filter-tabs'

interface EntryFeedProps {
  list$: Observable<List>
  listEntry$: Observable<ListEntry>
  /** The comment to which the answer is begun. */
  replyToActivity: Activity | null
  /** Where the whole dialog scrolls, it opens at the newest comment. */
  scrollDownInitially: boolean
}

const { FILTER } = activityTypes
const mode = activityModes.LIST_ENTRY
/** In milliseconds. Changes reach a feed up to five seconds later. */
const timeToSettle = 6000

/** What was said and done about one entry, and the line to write in. */
export const EntryFeed = component<EntryFeedProps>(
  'tavrikEntryFeed',
  ({ list$, listEntry$, replyToActivity$, scrollDownInitially$ }, scope) => {
    const workspace$ = scope.ComputedObservableValue(
      () =>
        scope.service('WorkspacesAndListsLiveCache').allWorkspacesById$.getValue()[
          list$.getValue()?.workspaceId ?? 0
        ] ?? null,
    )
    const settings = followFeedSettings(scope, mode, workspace$)
    const logic = scope.service('ChatInputLogic')({ listEntry$, list$ })
    const canWrite$ = followPermission(scope, peek(list$), 'createListActivities')
    // The line takes what is typed at once: a comment doesn't have to wait for those before it.
    scope.own(canWrite$.stream(canWrite => logic.disabled$.setValue(!canWrite)))
    const answered = peek(replyToActivity$)
    if (answered) logic.replyTo$.setValue(answered)
    /** The search leads to one, too. */
    const takeFound = (): string | null => {
      const entry = peek(listEntry$)
      const isGuest = !scope.service('AuthenticationService').getCurrentUserId()
      if (isGuest || !entry) return null
      const chat = { listId: entry.listId, listEntryUUID: entry.uuid }
      return scope.service('OpenChatService').takeHighlightedActivityUUID(chat)
    }
    const highlighted$ = ObservableValue(answered?.uuid ?? takeFound() ?? undefined)
    /** Whoever came for a comment sees it, also where they had chosen to see only changes. */
    const filter$ = scope.ComputedObservableValue(() => {
      const chosen = settings.filter$.getValue()
      return highlighted$.getValue() && chosen === FILTER.SYSTEM_MESSAGES ? FILTER.NONE : chosen
    })
    function selectFilter(filter: ActivityFilter): void {
      highlighted$.setValue(undefined)
      settings.select(filter)
    }

    // Who looks at the entry reads what comes meanwhile, too.
    const notifications = scope.service('NotificationService')
    const read = () => {
      const entry = peek(listEntry$)
      if (document.hasFocus() && entry) carryOut(notifications.onEntryOpened(entry))
    }
    scope.own(notifications.onChange(read))
    scope.listen(window, 'focus', read)

    const isEndInSight$ = ObservableValue(true)
    const hasNews$ = ObservableValue(false)
    const isDownOffered$ = scope.ComputedObservableValue(
      () =>
        !isEndInSight$.getValue() &&
        !logic.enrichments$.getValue().length &&
        !logic.replyTo$.getValue() &&
        !logic.audioRecorder$.getValue(),
    )
    scope.own(isEndInSight$.onChange(isInSight => isInSight && hasNews$.setValue(false)))
    function showEnd(feed: Element | null, behavior: ScrollBehavior): void {
      // On phones the feed has no box of its own.
      feed?.querySelector('.tavrik-feed__end')?.scrollIntoView({ block: 'end', behavior })
      // Where the whole dialog scrolls, the line to write in comes along.
      feed?.scrollIntoView({ block: 'end', behavior })
    }
    function scrollDown({ currentTarget }: MouseEvent): void {
      const isStill = matchMedia('(prefers-reduced-motion: reduce)').matches
      showEnd((currentTarget as Element).closest('.tavrik-entry-feed'), isStill ? 'instant' : 'smooth')
    }

    let section: HTMLElement | undefined
    /** Its row may come a moment later, and then the changes that were made just before it. */
    function keepInSight(uuid: string): void {
      const element = section
      if (!element) return
      const life = scope.child('comment in sight')
      const show = () => element.querySelector(`[data-activity="${CSS.escape(uuid)}"]`) && showEnd(element, 'instant')
      const isRow = ({ target }: MutationRecord) => (target as Element).closest('.tavrik-feed') !== null
      const observer = new MutationObserver(changes => changes.some(isRow) && show())
      observer.observe(element, { childList: true, subtree: true })
      life.own(() => observer.disconnect())
      for (const event of ['wheel', 'pointerdown']) life.listen(document, event, () => life.end(), { capture: true })
      life.after(timeToSettle, () => life.end())
      life.after(0, show)
    }
    /** On phones nothing else holds the end: an answer came below the line, and nobody saw it. */
    function receive({ uuid }: Activity): void {
      const field = document.activeElement
      const isWritingElsewhere = isTextField(field) && !section?.contains(field)
      if (peek(isEndInSight$) && !isWritingElsewhere) keepInSight(uuid)
      else hasNews$.setValue(true)
    }

    const begin = directive((element: HTMLElement) => {
      section = element
      const scrollToEnd = () => showEnd(element, 'instant')
      // Whoever writes wants to see it below what was said last.
      const stopFollowing = logic.onCommentCreated(({ uuid }) => {
        if (peek(settings.filter$) === FILTER.SYSTEM_MESSAGES) settings.select(FILTER.NONE)
        keepInSight(uuid)
      })
      if (peek(scrollDownInitially$)) scope.after(0, scrollToEnd)
      // Firefox holds what stands above, so new comments push the line out of sight in which somebody writes.
      let height = element.offsetHeight
      const observer = new ResizeObserver(() => {
        const grown = element.offsetHeight - height
        height += grown
        const line = document.activeElement
        const wasInSight = element.contains(line) && (line?.getBoundingClientRect().bottom ?? 0) - grown <= innerHeight
        if (grown > 0 && wasInSight) element.scrollIntoView({ block: 'end' })
      })
      observer.observe(element)
      return () => {
        stopFollowing()
        observer.disconnect()
      }
    })
    return () => (
      <section class="tavrik-entry-feed" aria-label={text('ACTIVITIES.ACTIVITIES')} ref={begin}>
        {settings.filters$.getValue().length > 1 && (
          <div class="tavrik-entry-feed__head">
            <SelectActivityFilter
              filters={settings.filters$.getValue()}
              filter={filter$.getValue()}
              onFilterSelected={selectFilter}
            />
          </div>
        )}
        <Activities
          isChat
          filter={filter$.getValue()}
          chatInputLogic={logic}
          canReply={canWrite$.getValue()}
          hideActivityTimestamps={settings.hidesTimes$.getValue()}
          highlighted={highlighted$.getValue()}
          onEndInSight={isInSight => isEndInSight$.setValue(isInSight)}
          onNewComment={receive}
        />
        {isDownOffered$.getValue() && (
          <div class="tavrik-entry-feed__down">
            <Button kind="quiet" icon="arrow-down" label={text('CHATS.TO_NEWEST')} onPress={scrollDown}>
              {hasNews$.getValue() && text('CHATS.NEW_MESSAGES')}
            </Button>
          </div>
        )}
        {canWrite$.getValue() && (
          <ChatCommentInput
            chatInputLogic={logic}
            autofocus={Boolean(answered)}
            placeholder={text('ACTIVITIES.WRITE_COMMENT')}
          />
        )}
      </section>
    )
  },
)
