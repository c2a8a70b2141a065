import './subentries.css'
import { text } from '#client/core'
import { tip } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { SubentriesLogic } from './subentries-logic'

interface HiddenLevelsProps {
  subentriesLogic: SubentriesLogic
  entry: ListEntry
}

/** Says where a row has no more room to be indented: by how many levels its entry lies deeper. */
export const HiddenLevels = ({ subentriesLogic, entry }: HiddenLevelsProps) => {
  if (!subentriesLogic.shouldShowMaxVisualDepthExceededIndicator({ listEntry: entry })) return null
  const title = subentriesLogic.getTitleForMaxVisualDepthExceededIndictor({ listEntry: entry })
  const label = text('SUBENTRIES.DEEPER', { count: Number(title) })
  return (
    <span class="tavrik-subentries-hidden-levels" role="img" aria-label={label} {...tip(label)}>
      {title}
    </span>
  )
}
