import './marks.css'
import type { ComponentChildren } from 'preact'
import { text } from '#client/core'
import { classes } from '../styles/classes'

interface CountProps {
  value: number
  isNew?: boolean
  /** What is read out, where the words around don't say what is counted. */
  label?: string
}
/** A number beside the word that it counts. New ones ask to be looked at: from a hundred on their number says no more. */
export function Count({
  value,
  isNew,
  label = isNew ? text('UI.NEW_COUNT', { count: value }) : undefined,
}: CountProps) {
  return (
    <span
      class={classes('ui-count', isNew && 'ui-count--new')}
      // Only an image takes another name than its text.
      {...(label && ({ role: 'img', 'aria-label': label } as const))}
    >
      {isNew && value > 99 ? '99+' : value}
    </span>
  )
}

/** The keys that do the same as the action they stand beside. */
export const Key = ({ children }: { children: ComponentChildren }) => <kbd class="ui-key">{children}</kbd>
