/*
 * Draws a list's icon as a span that assistive technology skips, where the list's background
 * colour wins over its icon colour and an empty string counts as no colour.
 */
import { Icon, iconOf } from '#client/ui'
import type { List } from '#contract/lists'
import { defaultListIconClassNames } from '#shared/formats/entries'

const usualColor = 'teal'

/** The icon of a list on its own colour. */
export const ListTile = ({ list, size }: { list: List; size?: 'l' }) => (
  <span class={size ? 'ui-tile ui-tile--l' : 'ui-tile'} data-color={list.iconBackgroundColor || list.iconColor || usualColor} aria-hidden="true">
    <Icon name={iconOf(list.iconClassNames) ?? iconOf(defaultListIconClassNames) ?? 'list-details'} />
  </span>
)
