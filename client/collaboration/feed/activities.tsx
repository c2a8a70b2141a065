import './feed.css'
import { Fragment } from 'preact'
import { type FieldValue, followNow, getNearDate } from '#client/controls'
import { component, directive, ObservableValue, peek, text } from '#client/core'
import { Button, classes, Empty, Loaded, SkeletonRows } from '#client/ui'
import type { Activity } from '#contract/activities'
import { withEarlierFiles } from '#shared/activities/added-files'
import { isComment, writtenAt } from '#shared/activities/feed'
import { type ActivityFilter, activityTypes } from '#shared/constants/data-model/activities'
import { getUniversalDateTime } from '#shared/dates/zones'
import { type ComposerState, followAnswered } from '../composer'
import { ChangeRow } from './change-row'
import { CommentRow } from './comment-row'
import { openFeed } from './open-feed'

interface ActivitiesProps {
  filter: ActivityFilter
  chatInputLogic: ComposerState
  /** The newest stand at the end, above the line to write in. Otherwise they come first. */
  isChat?: boolean
  canReply?: boolean
  hideActivityTimestamps?: boolean
  dialogContainerKey?: string | undefined
  /** The comment that somebody came for. */
  highlighted?: string | undefined
  /** Only with `isChat`: hears whether the newest ones are in sight. */
  onEndInSight?: ((isInSight: boolean) => void) | undefined
  /** Somebody else has commented since the feed was opened. */
  onNewComment?: ((comment: Activity) => void) | undefined
}

/** In milliseconds. */
const timeToSettle = 3000

/** What happened in one place. Another filter or entry makes another feed. */
export const Activities = component<ActivitiesProps>('tavrikActivities', props => {
  const { filter$, chatInputLogic$, isChat$, canReply$, hideActivityTimestamps$, dialogContainerKey$, highlighted$ } =
    props
  const logic = peek(chatInputLogic$)
  return () => (
    <Feed
      key={`${filter$.getValue()} ${logic.listEntry$.getValue()?.uuid ?? ''}`}
      filter={filter$.getValue()}
      chatInputLogic={logic}
      isChat={isChat$.getValue()}
      canReply={canReply$.getValue()}
      hideActivityTimestamps={hideActivityTimestamps$.getValue()}
      dialogContainerKey={dialogContainerKey$.getValue()}
      highlighted={highlighted$.getValue()}
      onEndInSight={props.onEndInSight}
      onNewComment={props.onNewComment}
    />
  )
})

const Feed = component<ActivitiesProps>('tavrikActivityFeed', (props, scope) => {
  const { filter$, isChat$, canReply$, hideActivityTimestamps$, dialogContainerKey$, highlighted$ } = props
  const logic = peek(props.chatInputLogic$)
  const feed = openFeed(scope, logic, peek(filter$), peek(highlighted$))
  scope.own(followAnswered(feed.records$, logic))
  const attachments = { state: logic, messages: feed }
  const notifications = scope.service('NotificationService')
  /** As they are when the feed opens: reading them is what takes the mark away elsewhere. */
  const new$ = ObservableValue<ReadonlySet<number | null | undefined>>(new Set())
  const markNew = () => {
    const found = notifications.getNewNotifications({ isMuted: false }).map(({ activityId }) => activityId)
    if (found.length) new$.setValue(new Set([...peek(new$), ...found]))
  }
  markNew()
  scope.own(notifications.onChange(markNew))
  const now$ = followNow(scope)
  const { getUserSettings, getTimezone } = scope.service('AuthenticationService')
  const nameDay = (activity: Activity) =>
    getNearDate({ date: writtenAt(activity) } as FieldValue, {
      settings: getUserSettings(),
      timezone: getTimezone(),
      now$,
    })
  let newest = ''
  scope.own(
    feed.records$.stream(records => {
      const isNews = ({ created_at = '', userId }: Activity) =>
        created_at > newest && userId !== scope.service('AuthenticationService').getCurrentUserId()
      const news = newest ? records.find(activity => isComment(activity) && isNews(activity)) : undefined
      if (news) props.onNewComment?.(news)
      for (const { created_at = '' } of records) if (created_at > newest) newest = created_at
    }),
  )
  const followsEnd = directive((end: HTMLElement) => {
    const observer = new IntersectionObserver(changes => props.onEndInSight?.(changes.at(-1)?.isIntersecting ?? true))
    observer.observe(end)
    return () => {
      observer.disconnect()
      // An empty feed has no end: the button that leads there would stay, over the one that sends.
      props.onEndInSight?.(true)
    }
  })
  const reply = (activity: Activity) => logic.replyTo$.setValue(activity)

  /** In the middle, also while what stands above it is still coming; until the user goes elsewhere. */
  const showHighlighted = directive((element: HTMLElement) => {
    const uuid = peek(highlighted$)
    if (!uuid) return () => {}
    const life = scope.child('highlighted')
    const show = () =>
      element.querySelector(`[data-activity="${CSS.escape(uuid)}"]`)?.scrollIntoView({ block: 'center' })
    const around = element.closest('.tavrik-entry-details') ?? element
    const observer = new ResizeObserver(show)
    for (const part of [element, ...around.querySelectorAll('.tavrik-entry-details__main > *')]) observer.observe(part)
    life.own(() => observer.disconnect())
    for (const event of ['wheel', 'pointerdown', 'keydown']) life.listen(around, event, () => life.end())
    life.after(timeToSettle, () => life.end())
    show()
    return () => life.end()
  })

  function draw(activities: readonly Activity[]) {
    const shown = isChat$.getValue() ? activities.toReversed() : activities
    const byUuid = new Map(activities.map(activity => [activity.uuid, activity]))
    const read = getUniversalDateTime({ timezone: getTimezone() })
    const dayOf = (activity: Activity) => {
      const time = writtenAt(activity)
      return time ? read(time)?.toPlainDate().toString() : undefined
    }
    const newIds = withEarlierFiles(new$.getValue(), activities)
    let day: string | undefined
    return shown.map(activity => {
      const own = dayOf(activity)
      const isNextDay = own !== day
      day = own
      const Row = isComment(activity) ? CommentRow : ChangeRow
      return (
        <Fragment key={activity.uuid}>
          {isNextDay && !hideActivityTimestamps$.getValue() && <li class="tavrik-feed__day">{nameDay(activity)}</li>}
          <Row
            activity={activity}
            modus={logic.modus}
            hidesTime={hideActivityTimestamps$.getValue() ?? false}
            isNew={newIds.has(activity.id) || highlighted$.getValue() === activity.uuid}
            canReply={canReply$.getValue() ?? false}
            onReply={reply}
            attachments={attachments}
            parent={activity.parentUUID ? byUuid.get(activity.parentUUID) : undefined}
            dialogContainerKey={dialogContainerKey$.getValue()}
          />
        </Fragment>
      )
    })
  }

  function drawMore() {
    if (!feed.hasOlder$.getValue()) return null
    const { at } = feed.more$.getValue()
    return (
      <li class="tavrik-feed__older">
        {at === 'failed' && <span role="alert">{text('ACTIVITIES.OLDER_FAILED')}</span>}
        <Button kind="quiet" size="s" isBusy={at === 'loading'} onPress={() => void feed.loadOlder()}>
          {text(at === 'failed' ? 'BUTTONS.TRY_AGAIN' : 'ACTIVITIES.SHOW_OLDER')}
        </Button>
      </li>
    )
  }

  const empty = () => {
    const { SYSTEM_MESSAGES, COMMENTS } = activityTypes.FILTER
    const filter = filter$.getValue()
    if (filter === COMMENTS) return <Empty title={text('ACTIVITIES.ONLY_COMMENTS_NONE')} />
    return <Empty title={text(filter === SYSTEM_MESSAGES ? 'ACTIVITIES.NO_CHANGES' : 'ACTIVITIES.NO_COMMENTS')} />
  }
  return () => (
    <div class={classes('tavrik-feed ui-scroll', isChat$.getValue() && 'tavrik-feed--chat')}>
      <Loaded of={feed} skeleton={<SkeletonRows />} empty={empty()}>
        {activities => (
          <ol class="tavrik-feed__rows" ref={showHighlighted}>
            {isChat$.getValue() && drawMore()}
            {draw(activities)}
            {!isChat$.getValue() && drawMore()}
            {isChat$.getValue() && <li class="tavrik-feed__end" aria-hidden="true" ref={followsEnd} />}
          </ol>
        )}
      </Loaded>
    </div>
  )
})
