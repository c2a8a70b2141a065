/** The small signs on a card that belong to the entry and to none of its fields. */
import { type CellContext, getNearDate, getReminderClassNames } from '#client/controls'
import { text } from '#client/core'
import { Count, Icon, type IconName, tip } from '#client/ui'
import type { Checklist, ListEntry } from '#contract/entries'
import type { Reminder } from '#contract/reminders'
import type { UserTag } from '#contract/tags'
import type { CardList, WaitingState } from './card-list'

/** What others keep about the entry: it changes without the entry. */
export interface OutsideMarks {
  /**
   * Empty rather than missing while there is no tag source or it is switched off, so the drawing
   * maps over it without a check.
   */
  tags: readonly UserTag[]
  reminder?: Reminder
  /**
   * Undefined for an entry whose uuid has no key in `waitingEntries$`. Only 'waiting' and 'failed'
   * lead to a sign.
   */
  waiting?: WaitingState
  notificationCount: number
}

/**
 * Gathers what the entry itself doesn't hold, looked up anew on each call. The result is a plain
 * object that doesn't follow later changes, so whoever draws from it has to call this again.
 */
export const readOutsideMarks = (entry: ListEntry, cards: CardList): OutsideMarks => {
  const tags = cards.tags$.getValue()
  return {
    tags: tags?.isEnabled() ? tags.getTagsForListEntry(entry) : [],
    reminder: cards.findReminder(entry),
    waiting: cards.waitingEntries$.getValue()[entry.uuid],
    notificationCount: cards.countNotifications(entry),
  }
}

interface EntryMarksProps {
  entry: ListEntry
  outside: OutsideMarks
  /**
   * Used for the reminder alone: it words the date, and its `now$` decides the look of the bell.
   */
  context: CellContext
  hidesComments: boolean
}

/** Of all checklists together. */
function getChecklistProgress(checklists: readonly Checklist[] | undefined): { total: number; checked: number } {
  // Entries without checklists count as having no items. The total is then 0, and the sign is left
  // out instead of showing 0/0. Two checklists of 3 and 2 items, with 1 and 2 of them checked, are
  // shown together as 3/5.
  const items = (checklists ?? []).flatMap(({ items }) => items)
  return { total: items.length, checked: items.filter(({ checked }) => checked).length }
}

interface MarkProps {
  icon: IconName
  /**
   * Left out where the icon says enough, as for an entry that waits to be saved.
   */
  words?: string | number
  hint: string
  /**
   * Classes added to `ui-meta`. The empty default keeps the word "undefined" out of the class
   * attribute.
   */
  look?: string
}
const Mark = ({ icon, words, hint, look = '' }: MarkProps) => (
  <span class={`ui-meta ${look}`} {...tip(hint)}>
    <Icon name={icon} />
    {words}
  </span>
)

/** Called by the card while it draws itself, so that it follows what these read. */
export function drawEntryMarks({ entry, outside, context, hidesComments }: EntryMarksProps) {
  const { total, checked } = getChecklistProgress(entry.checklists)
  const { tags, reminder, waiting, notificationCount } = outside
  return (
    <>
      {notificationCount > 0 && (
        <span {...tip(text('CARD.NOTIFICATIONS', { count: notificationCount }))}>
          <Count value={notificationCount} isNew />
        </span>
      )}
      {total > 0 && (
        <Mark icon="checkbox" words={`${checked}/${total}`} hint={text('CARD.CHECKLIST', { checked, total })} />
      )}
      {!hidesComments && Boolean(entry.comment_count) && (
        <Mark
          icon="message-circle"
          words={entry.comment_count}
          hint={text('CARD.COMMENTS', { count: entry.comment_count ?? 0 })}
        />
      )}
      {reminder?.alarmDate && (
        <Mark
          icon="bell"
          words={getNearDate({ date: reminder.alarmDate, hasTime: true }, context)}
          hint={text('CARD.REMINDER')}
          look={getReminderClassNames(reminder, context.now$.getValue())}
        />
      )}
      {tags.map(({ uuid, name, colorHex }) => (
        <span key={uuid} class="ui-meta tavrik-badge__tag" data-color={colorHex} {...tip(name)}>
          <Icon name="star-filled" color={colorHex} />
        </span>
      ))}
      {waiting === 'waiting' && <Mark icon="cloud-up" hint={text('CARD.WAITING')} look="tavrik-badge__unsaved" />}
      {waiting === 'failed' && <Mark icon="alert-circle" hint={text('CARD.FAILED')} look="tavrik-badge__unsaved" />}
    </>
  )
}
