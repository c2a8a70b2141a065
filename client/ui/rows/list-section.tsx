import './rows.css'
import type { ComponentChildren } from 'preact'
import { component, directive, leaving, type ObservableValue } from '#client/core'
import { moveByKeys } from '../action-sheet/move-by-keys'
import { Icon } from '../icons/icon'
import { classes } from '../styles/classes'

/** Sections one below the other: a settings page, a form, a picker. */
export const List = ({ children }: { children: ComponentChildren }) => <div class="tavrik-ui-list">{children}</div>

interface ListSectionProps {
  header?: ComponentChildren
  /** A quiet button at the end of the header. */
  action?: ComponentChildren
  footer?: ComponentChildren
  /** Makes the header a button that opens and closes the section. */
  isOpen$?: ObservableValue<boolean>
  /** Rows side by side: as a grid of equal cards, also with the least width of one, or sharing one line. */
  layout?: 'grid' | 'flex' | `grid-${number}px`
  /**
   * One of its rows is to be chosen, each with the role `menuitem`: the keys of menus lead among them. In a dialog that
   * `bringsField` also those that were pressed before it stood there.
   */
  isMenu?: boolean
  children?: ComponentChildren
}

export const ListSection = component<ListSectionProps>(
  'tavrikUiListSection',
  ({ header$, action$, footer$, isOpen$, layout$, isMenu$, children$ }) => {
    const moves = directive(moveByKeys)
    return () => {
      const isMenu = isMenu$.getValue()
      const header = header$.getValue()
      const footer = footer$.getValue()
      const isOpen = isOpen$.getValue()
      const [layout, width] = layout$.getValue()?.split('-') ?? []
      return (
        <section
          class={classes('tavrik-ui-list__section ui-section', layout && `ui-section--${layout}`)}
          style={{ '--section-grid-column-min-width': width }}
        >
          {(header || action$.getValue()) && (
            <div class="ui-section__header">
              {isOpen === undefined ? (
                <h3>{header}</h3>
              ) : (
                <h3>
                  <button
                    type="button"
                    class="ui-section__toggle"
                    aria-expanded={isOpen}
                    onClick={() => isOpen$.setValue(!isOpen)}
                  >
                    {header}
                    <Icon name={isOpen ? 'chevron-down' : 'chevron-right'} />
                  </button>
                </h3>
              )}
              {action$.getValue()}
            </div>
          )}
          {isOpen !== false && (
            <div class={classes(isOpen && 'ui-section__fold')} ref={isOpen ? leaving : undefined}>
              <div>
                <div
                  class="tavrik-ui-list__rows ui-section__rows"
                  role={isMenu ? 'menu' : undefined}
                  tabIndex={isMenu ? -1 : undefined}
                  ref={isMenu ? moves : undefined}
                >
                  {children$.getValue()}
                </div>
                {footer && <p class="ui-section__footer">{footer}</p>}
              </div>
            </div>
          )}
        </section>
      )
    }
  },
)
