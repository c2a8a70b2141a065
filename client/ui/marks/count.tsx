import './marks.css'
import type { ComponentChildren } from 'preact'
import { classes } from '../styles/classes'

/** A number beside the word that it counts. New ones ask to be looked at: from a hundred on their number says no more. */
export const Count = ({ value, isNew }: { value: number; isNew?: boolean }) => (
  <span class={classes('ui-count', isNew && 'ui-count--new')}>{isNew && value > 99 ? '99+' : value}</span>
)

/** The keys that do the same as the action they stand beside. */
export const Key = ({ children }: { children: ComponentChildren }) => <kbd class="ui-key">{children}</kbd>
