import './marks.css'
import type { ComponentChildren } from 'preact'
import { classes } from '../styles/classes'

/** A number beside the word that it counts. New ones ask to be looked at. */
export const Count = ({ value, isNew }: { value: number; isNew?: boolean }) => (
  <span class={classes('ui-count', isNew && 'ui-count--new')}>{value}</span>
)

/** The keys that do the same as the action they stand beside. */
export const Key = ({ children }: { children: ComponentChildren }) => <kbd class="ui-key">{children}</kbd>
