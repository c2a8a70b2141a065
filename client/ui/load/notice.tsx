import './notice.css'
import type { ComponentChildren } from 'preact'
import { Icon } from '../icons/icon'
import type { IconName } from '../icons/names'
import { classes } from '../styles/classes'

interface NoticeProps {
  kind?: 'warning' | 'error'
  icon?: IconName
  children: ComponentChildren
  /** A small button at the end. */
  action?: ComponentChildren
  /** It answers a press on a button that may stand far from it: it comes into sight. */
  isAnswer?: boolean
}

const icons = { info: 'info-circle', warning: 'alert-triangle', error: 'alert-circle' } as const

const showAnswer = (notice: HTMLElement | null) => notice?.scrollIntoView({ block: 'nearest' })

/**
 * A line that says how things stand, above what it speaks of. An error is read out at once, the others when there is
 * time.
 */
export const Notice = ({ kind, icon = icons[kind ?? 'info'], children, action, isAnswer }: NoticeProps) => (
  <div
    class={classes('ui-notice', kind && `ui-notice--${kind}`)}
    role={kind === 'error' ? 'alert' : 'status'}
    ref={isAnswer ? showAnswer : undefined}
  >
    <Icon name={icon} />
    <span class="ui-notice__text">{children}</span>
    {action}
  </div>
)
