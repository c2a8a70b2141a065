/** The small signs on a card that belong to the entry and to none of its fields. */
import { getNearDate } from '#client/controls'
import { text } from '#client/core'
import { Icon, type IconName, tip } from '#client/ui'
import type { Checklist, ListEntry } from '#contract/entries'
import type { CardList } from './card-list'

interface EntryMarksProps {
  entry: ListEntry
  cards: CardList
  hidesComments: boolean
}

/** Of all checklists together. */
export function getChecklistProgress(checklists: readonly Checklist[] | undefined): { total: number; checked: number } {
  const items = (checklists ?? []).flatMap(({ items }) => items)
  return { total: items.length, checked: items.filter(({ checked }) => checked).length }
}

const Mark = ({ icon, words, hint }: { icon: IconName; words?: string | number; hint: string }) => (
  <span class="ui-meta" {...tip(hint)}>
    <Icon name={icon} />
    {words}
  </span>
)

/** Called by the card while it draws itself, so that it follows what these read. */
export function drawEntryMarks({ entry, cards, hidesComments }: EntryMarksProps) {
  const { total, checked } = getChecklistProgress(entry.checklists)
  const tags = cards.tags$.getValue()?.isEnabled() ? (cards.tags$.getValue()?.getTagsForListEntry(entry) ?? []) : []
  const alarmDate = cards.findReminder(entry)?.alarmDate
  const waiting = cards.waitingEntries$.getValue()[entry.uuid]
  return (
    <>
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
      {alarmDate && (
        <Mark
          icon="bell"
          words={getNearDate({ date: alarmDate, hasTime: true }, cards.cellContext$.getValue())}
          hint={text('CARD.REMINDER')}
        />
      )}
      {tags.map(({ uuid, name, colorHex }) => (
        <span key={uuid} class="ui-meta tavrik-badge__tag" data-color={colorHex} {...tip(name)}>
          <Icon name="star-filled" color={colorHex} />
        </span>
      ))}
      {waiting === 'waiting' && <Mark icon="cloud-up" hint={text('CARD.WAITING')} />}
      {waiting === 'failed' && <Mark icon="alert-circle" hint={text('CARD.FAILED')} />}
    </>
  )
}
