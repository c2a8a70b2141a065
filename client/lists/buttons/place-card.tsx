import './place-card.css'
import type { ComponentChildren } from 'preact'
import {
  carryOut,
  component,
  directive,
  ObservableValue,
  restingPress,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import { Button, classes, type Dialog, DialogToggle } from '#client/ui'

interface PlaceCardProps {
  name: string
  subtitle?: ComponentChildren
  tile: ComponentChildren
  /** Behind the name. */
  mark?: ComponentChildren
  link: { href?: string; target?: string; rel?: string; onClick?(event: MouseEvent): void }
  hasMenu?: boolean
  makeMenu?: () => Dialog<unknown>
  class?: string
  attributes?: object
}

/**
 * Leads to a list, a workspace or a file. Its menu opens by its button, a right click or a finger that rests on it. On
 * phones there is no button: in each row of home it took room from the names.
 */
export const PlaceCard = component<PlaceCardProps>(
  'tavrikPlaceCard',
  ({ name$, subtitle$, tile$, mark$, link$, hasMenu$, makeMenu, class$, attributes$ }, scope) => {
    const isOpen$ = ObservableValue(false)
    const rests = directive(
      restingPress(scope, ({ target }) => carryOut(makeMenu().open({ toggleElement: target as Element }))),
    )
    function openMenu(event: MouseEvent): void {
      // With Shift the browser's own menu comes.
      if (!hasMenu$.getValue() || event.shiftKey) return
      event.preventDefault()
      isOpen$.setValue(true)
    }
    return () => {
      const name = name$.getValue()
      const subtitle = subtitle$.getValue()
      const link = link$.getValue()
      const hasMenu = hasMenu$.getValue()
      const opening = hasMenu && tavrikIsOnMobilePhone ? { ref: rests } : { onContextMenu: openMenu }
      return (
        <div class={classes('tavrik-place-card ui-card', class$.getValue())} {...attributes$.getValue()}>
          <a {...link} href={link.href} class="tavrik-place-card__link" draggable={false} {...opening}>
            {tile$.getValue()}
            <span class="tavrik-place-card__words">
              <span class="tavrik-place-card__name">
                <span class="ui-truncate" dir="auto">
                  {name}
                </span>{' '}
                {mark$.getValue()}
              </span>{' '}
              {subtitle && (
                <span class="tavrik-place-card__subtitle ui-truncate" dir="auto">
                  {subtitle}
                </span>
              )}
            </span>
          </a>
          {hasMenu && !tavrikIsOnMobilePhone && (
            <DialogToggle opens={() => makeMenu() ?? null} isOpen$={isOpen$}>
              <Button
                class="tavrik-place-card__more"
                kind="quiet"
                icon="dots"
                aria-label={text('PLACES.MORE', { name })}
              />
            </DialogToggle>
          )}
        </div>
      )
    }
  },
)
