import { text } from '#client/core'
import { Empty, NothingFound } from '#client/ui'
import type { PersonalView } from '../frame/open-view'

/** "Only mine" is how a colleague sees the day at first, and hides nothing that they would look for. */
export function drawNothingDue({ filter, settings$, saveSettings }: PersonalView, title: string) {
  const clear = () => {
    filter.clearFilter()
    saveSettings({ filterByUserId: null })
  }
  if (!filter.filterIsEmpty$.getValue()) return <NothingFound onClear={clear} />
  const isMine = Number.isFinite(settings$.getValue().filterByUserId)
  return (
    <Empty icon="calendar-check" title={title} text={isMine ? undefined : text('PERSONAL_VIEWS.NOTHING_DUE_TEXT')} />
  )
}
