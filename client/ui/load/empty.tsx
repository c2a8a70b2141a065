import './load.css'
import type { ComponentChildren } from 'preact'
import { component, text } from '#client/core'
import { Button } from '../button/button'
import { Icon } from '../icons/icon'
import type { IconName } from '../icons/names'

interface EmptyProps {
  icon?: IconName
  /** Instead of an icon, where a whole screen is empty: a `PlaceholderImage`. */
  image?: ComponentChildren
  title: string
  text?: string
  /** Buttons for the way on, the first one primary. */
  children?: ComponentChildren
  role?: 'alert'
}

/** Fills the place of content that is not there: what belongs here, and how it gets here. */
export const Empty = ({ icon, image, title, text, children, role }: EmptyProps) => (
  <div class="ui-empty" role={role}>
    {icon ? <Icon name={icon} /> : image}
    <h3 class="ui-empty__title">{title}</h3>
    {text && <p class="ui-empty__text">{text}</p>}
    {children && <div class="ui-empty__actions">{children}</div>}
  </div>
)

interface NothingFoundProps {
  /** What hides the entries: "6 invoices are hidden by the filter Unpaid". */
  text?: string
  /** What was typed, where only a search hides them. */
  search?: string
  onClear: () => void
}

/** There is something, but a search or filter hides it. */
export const NothingFound = component<NothingFoundProps>(
  'tavrikUiNothingFound',
  ({ text$, search$, onClear }) =>
    () => {
      const search = search$.getValue()?.trim()
      return (
        <Empty
          icon={search ? 'search-off' : 'filter-off'}
          title={text('UI.NOTHING_FOUND.TITLE')}
          text={text$.getValue() ?? (search && text('UI.NOTHING_FOUND.SEARCH', { query: search }))}
        >
          <Button onPress={onClear}>{text(search ? 'UI.NOTHING_FOUND.CLEAR_SEARCH' : 'UI.NOTHING_FOUND.CLEAR')}</Button>
        </Empty>
      )
    },
)
