import './header.css'
import { component, type Observable, peek, tavrikIsOnMobilePhone, text } from '#client/core'
import { goToNeighbour } from '#client/lists'
import { UserTagsControl } from '#client/lists/tags'
import { Button, classes, dialogAround, MenuToggle, ResourceIcon } from '#client/ui'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import type { DetailsState } from '../details-state'
import { makeEntryMenu } from './entry-menu'
import { FollowButton } from './follow-button'
import { findSubentriesField, followPath, getPathTitle, hasParents } from './path'
import { followPosition } from './position'
import { shareEntry } from './share-entry'

interface HeaderProps {
  state: DetailsState
  /** Of the part that scrolls. */
  scrollTop$: Observable<number>
  onTitlePress: () => void
}

/** In pixels: from here on the title is out of sight, and stands in the path. */
const titleHeight = 50

/** Where the entry lies, its neighbours on the screen behind, and all that can be done with it. */
export const EntryDetailsDialogHeader = component<HeaderProps>(
  'tavrikEntryDetailsDialogHeader',
  ({ state$, scrollTop$, onTitlePress }, scope) => {
    const state = peek(state$)
    const { list$, listEntry$, allElements$ } = state
    const $dialog = dialogAround(scope)
    const path$ = followPath(scope, state)
    const position$ = followPosition(scope, state)
    const isTitleGone$ = scope.ComputedObservableValue(() => scrollTop$.getValue() > titleHeight)
    const menu = makeEntryMenu(scope, state)
    const go = (direction: 1 | -1) => () => void goToNeighbour(scope, peek(listEntry$), direction)

    const drawPosition = () => {
      const position = position$.getValue()
      if (!position) return null
      const { place, count, hasPrevious, hasNext } = position
      return (
        <>
          <span class="ui-count">{text('ENTRY_DETAILS.POSITION', { place, count })}</span>
          <Button
            kind="quiet"
            icon="chevron-up"
            class="tavrik-entry-header__walk"
            label={text('ENTRY_DETAILS.PREVIOUS')}
            repeats
            disabled={!hasPrevious}
            onPress={go(-1)}
          />
          <Button
            kind="quiet"
            icon="chevron-down"
            class="tavrik-entry-header__walk"
            label={text('ENTRY_DETAILS.NEXT')}
            repeats
            disabled={!hasNext}
            onPress={go(1)}
          />
        </>
      )
    }
    const drawDock = () => {
      if (!$dialog?.dockableAs || tavrikIsOnMobilePhone) return null
      const isDocked = $dialog.docked$.getValue()
      return (
        <Button
          kind="quiet"
          icon={isDocked ? 'window-maximize' : 'layout-sidebar-right'}
          label={text(isDocked ? 'UI.DIALOG.UNDOCK' : 'UI.DIALOG.DOCK')}
          onPress={() => (isDocked ? $dialog.undock() : $dialog.dock())}
        />
      )
    }
    return () => (
      <header
        class={classes(
          'tavrik-entry-header ui-bar ui-bar--line',
          hasParents(listEntry$.getValue(), allElements$.getValue()) && 'tavrik-entry-header--inner',
        )}
        data-archived={Boolean(listEntry$.getValue().deprecated_at)}
      >
        <ResourceIcon resource={list$.getValue()} resourceType="list" size="s" />
        <nav class="ui-path" aria-label={text('ENTRY_DETAILS.PATH')}>
          {path$.getValue().map(({ key, title, onPress }) => (
            <button key={key} type="button" class="ui-truncate" dir="auto" onClick={onPress}>
              {title}
            </button>
          ))}
          {isTitleGone$.getValue() && (
            <button type="button" class="ui-truncate ui-strong" dir="auto" onClick={onTitlePress}>
              {getPathTitle(listEntry$.getValue(), list$.getValue(), findSubentriesField(allElements$.getValue()))}
            </button>
          )}
        </nav>
        <span class="ui-push" />
        {drawPosition()}
        {!scope.service('AuthenticationService').isGuest() && <UserTagsControl entry$={listEntry$} />}
        <FollowButton listEntry$={listEntry$} />
        <Button
          kind="quiet"
          icon="link"
          class="tavrik-entry-header__share"
          label={text('ENTRY_DETAILS.SHARE')}
          onPress={() => shareEntry(scope, state)}
        />
        <MenuToggle items={menu}>
          <Button kind="quiet" icon="dots" label={text('ENTRY_DETAILS.MORE')} />
        </MenuToggle>
        {drawDock()}
        <Button
          kind="quiet"
          icon="x"
          label={text('UI.DIALOG.CLOSE')}
          onPress={() => void $dialog?.cancel(reasonsToCloseDialog.cancelButtonClicked)}
        />
      </header>
    )
  },
)
