/*
 * Draws a labelled toolbar with one toggle button per icon and hands the pressed icon to the
 * caller. Which icon counts as chosen comes from the caller's predicate, so the grid keeps no
 * state and changes only when it is drawn anew.
 */
import './icon-settings.css'
import type { ComponentChildren } from 'preact'
import { iconOf } from '../icons/class-names.mjs'
import { Icon } from '../icons/icon'
import { moveInGrid } from '../keys/move-in-grid'
import { tip } from '../marks/tooltip'

interface IconGridProps<T> {
  label: string
  icons: readonly T[]
  isSelected: (icon: T) => boolean
  onPress: (icon: T) => void
  /** Further buttons. */
  children?: ComponentChildren
}

/** Icons to choose from. Tab comes to one of them, the arrows to the others. */
export function IconGrid<T extends { id: string; name: string; classNames: string }>({
  label,
  icons,
  isSelected,
  onPress,
  children,
}: IconGridProps<T>) {
  // The first match alone is pressed, even if the predicate accepts several. Without a match the
  // first icon gets the tab stop, so the icons stay reachable by keyboard.
  const selected = icons.find(isSelected)
  return (
    <div role="toolbar" class="ui-icon-grid" aria-label={label} onKeyDown={moveInGrid}>
      {icons.map(icon => (
        <button
          key={icon.id}
          type="button"
          tabIndex={icon === (selected ?? icons[0]) ? 0 : -1}
          aria-label={icon.name}
          {...tip(icon.name)}
          aria-pressed={icon === selected}
          onClick={() => onPress(icon)}
        >
          <Icon name={iconOf(icon.classNames) ?? 'question-mark'} size="l" />
        </button>
      ))}
      {children}
    </div>
  )
}
