import type { ComponentChildren } from 'preact'
import { text } from '#client/core'
import { Empty, NothingFound } from '#client/ui'
import type { PersonalView } from '../frame/open-view'

/** Where nothing is in sight: `empty`, or a way past the filter that hides it. */
export const drawNothing = ({ filter }: PersonalView, empty: ComponentChildren) =>
  filter.filterIsEmpty$.getValue() ? empty : <NothingFound onClear={filter.clearFilter} />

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
