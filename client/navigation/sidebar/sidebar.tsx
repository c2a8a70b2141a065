/** What stands beside every screen: the whole navigation, or a narrow strip of buttons that opens it. */
import './sidebar.css'
import { AccountMenu } from '#client/account'
import { component, peek, type Scope, stateLink, text } from '#client/core'
import { Button, focusableScreen, Icon, tip } from '#client/ui'
import { CreateButton, LateButton, NavigationDialogToggle, QuickAddButton } from './buttons'
import { NavigationContent, OrganizationButton } from './content'

/**
 * Both events carry nothing, hence the empty tuples. Merging them into the core's interface makes
 * their names known to the typed event bus.
 */
declare module '#client/core' {
  interface ApplicationEvents {
    /** An entry that is dragged has come near the navigation, and wants to see the lists. */
    'tavrik-move-entry-to-list:drag': []
    'tavrik-move-entry-to-list:dragend': []
  }
}

/**
 * Two layouts share one component: docked, it draws the whole navigation, otherwise the strip. The
 * class on the fold button and the keys in the head have to agree between the two, because the
 * focus handling and the creating buttons depend on them.
 */
export const NavigationSidebar = component('tavrikNavigationSidebar', (_, scope) => {
  const { isDocked$, isOpen$, setDocked } = scope.service('NavigationDialogService')
  const { openProfileDialog } = scope.service('AuthenticationService')
  openForDraggedEntries(scope)

  // The button that was pressed goes, and the one that leads back takes the focus from it.
  scope.own(
    isDocked$.onChange(() => {
      // Noted at the moment of the change, and judged only after a timeout of 0, by when the
      // redraw can have taken the element away.
      const focused = document.activeElement
      // If the focus is somewhere else, such as in the screen, docking or undocking leaves it
      // there.
      if (!focused?.closest('.tavrik-navigation-sidebar, .tavrik-navigation-dialog')) return
      scope.after(0, () => {
        // An element that is still on the page outside the dialog keeps the focus. Otherwise it
        // goes to the button with the fold class, which both layouts have, so the same query finds
        // whichever of the two is drawn.
        if (!focused.isConnected || focused.closest('.tavrik-navigation-dialog'))
          document.querySelector<HTMLElement>('.tavrik-navigation-sidebar__fold')?.focus()
      })
    }),
  )

  /** They stay where they are when the window gets narrower: a dialog ends with its button, and with what was typed there. */
  const drawCreating = () => [<QuickAddButton key="quick" />, <CreateButton key="create" />]
  // The key "head" is the same as in the strip. That lets the creating buttons inside it outlive a
  // switch of layout: with another key or another wrapper they would be mounted anew.
  const drawWhole = () => (
    <>
      <div key="head" class="ui-sidebar__head">
        <OrganizationButton key="organization" />
        <Button
          key="fold"
          kind="quiet"
          class="tavrik-navigation-sidebar__fold"
          icon="layout-sidebar-left-collapse"
          label={text('NAVIGATION.UNDOCK')}
          onPress={() => setDocked(false)}
        />
        {drawCreating()}
      </div>
      <NavigationContent />
      <div class="ui-sidebar__foot">
        <AccountMenu showsName />
        <LateButton component="tavrik-navigation-sidebar-sync-indicator" />
        <LateButton component="tavrik-activities-button" />
        <LateButton component="tavrik-chats-button" />
        <Button
          kind="quiet"
          icon="settings"
          label={text('ACCOUNT.MENU.SETTINGS')}
          onPress={() => openProfileDialog()}
        />
      </div>
    </>
  )
  // A click on the empty space opens or closes the dialog. It is hidden from screen readers, as
  // the labelled menu button in the head is there for them.
  const drawStrip = () => (
    <>
      <div key="head" class="ui-sidebar__head">
        <NavigationDialogToggle key="open">
          <Button kind="quiet" class="tavrik-navigation-sidebar__fold" icon="menu-2" label={text('NAVIGATION.OPEN')} />
        </NavigationDialogToggle>
        <a
          key="home"
          {...stateLink(
            scope,
            { name: 'index' },
            {
              class: 'ui-button ui-button--quiet ui-button--icon',
              activeClass: 'tavrik-navigation-sidebar__button--active',
            },
          )}
          {...tip(text('NAVIGATION.HOME'))}
        >
          <Icon name="home" label={text('NAVIGATION.HOME')} />
        </a>
        {drawCreating()}
      </div>
      <div
        class="tavrik-navigation-sidebar__empty-space"
        aria-hidden="true"
        onClick={() => isOpen$.setValue(!peek(isOpen$))}
      />
      <div class="ui-sidebar__foot">
        <LateButton component="tavrik-navigation-sidebar-sync-indicator" />
        <LateButton component="tavrik-notifications-button" />
        <LateButton component="tavrik-activities-button" />
        <LateButton component="tavrik-chats-button" />
        <AccountMenu />
      </div>
    </>
  )
  // The skip button comes first in both layouts, so the keyboard reaches it before the navigation.
  // Where no focusable screen is found, pressing it does nothing.
  return () => (
    <>
      <Button
        key="skip"
        kind="primary"
        class="tavrik-navigation-sidebar__skip"
        onPress={() => focusableScreen()?.focus({ preventScroll: true })}
      >
        {text('NAVIGATION.SKIP')}
      </Button>
      {isDocked$.getValue() ? drawWhole() : drawStrip()}
    </>
  )
})

/** In milliseconds: time to see where the entry has gone. */
const lingering = 300

function openForDraggedEntries(scope: Scope): void {
  const [{ isDocked$, isOpen$ }, bus] = [scope.service('NavigationDialogService'), scope.service('ApplicationEventBus')]
  function open(): void {
    // Docked, the lists are in view already. Returning here also adds no listener for the end of
    // the drag, so nothing is closed afterwards.
    if (peek(isDocked$)) return
    isOpen$.setValue(true)
    // The listener serves one drag and removes itself at its end. The scope owns it too, so it
    // goes with the component if that end never comes.
    const stop = scope.own(
      bus.on('tavrik-move-entry-to-list:dragend', () => {
        stop()
        scope.after(lingering, () => isOpen$.setValue(false))
      }),
    )
  }
  scope.own(bus.on('tavrik-move-entry-to-list:drag', open))
}
