import { component, peek, stateLink, tavrikIsOnMobile, tavrikIsOnMobilePhone, text } from '#client/core'
import { countNews } from '#client/shell'
import { Count, classes, type MenuItems, ResourceIcon } from '#client/ui'
import type { List } from '#contract/lists'
import { PlaceCard } from './place-card'

interface ListBadgeProps {
  list: List
  /** Without it: the description, or what kind of list it is. */
  subtitle?: string
  /** Further entries of its menu. */
  moreItems?: () => MenuItems
}

/** A list among others: opens it, and has its menu. */
export const ListBadge = component<ListBadgeProps>('tavrikListBadge', (props, scope) => {
  const { list$ } = props
  const urls = scope.service('TavrikUrlService')
  const dialogs = scope.service('TavrikUiDialogService')
  const getTarget = () => urls.getResourceState({ list: list$.getValue() })
  const leftId = tavrikIsOnMobilePhone && scope.service('TavrikHistoryService').getLastStateParams().listShortId

  const moreItems = (): MenuItems => [
    !tavrikIsOnMobile && {
      title: text('NAVIGATION.OPEN_IN_NEW_TAB'),
      icon: 'external-link',
      onPress: () => urls.openInNewTab(urls.getHref(getTarget())),
    },
    ...(props.moreItems() ?? []),
  ]
  function tellOfImport(event: MouseEvent): void {
    event.preventDefault()
    void dialogs.show('ListImportInProgressDialog', { list: peek(list$) })
  }

  return () => {
    const list = list$.getValue()
    const news = countNews(scope, { listId: list.id ?? -1 })
    return (
      <PlaceCard
        class={classes(
          'tavrik-list-badge',
          leftId === list.shortId && 'tavrik-navigation__highlighted-row-during-mobile-transition',
        )}
        attributes={{ 'list-id': list.id, 'workspace-id': list.workspaceId }}
        name={list.name}
        subtitle={
          list.isBuilding
            ? text('LIST_IMPORT_IN_PROGRESS_DIALOG.HEADING')
            : (props.subtitle$.getValue() ?? (list.description || text('LIST', { listType: list.resourceType })))
        }
        tile={<ResourceIcon resource={list} resourceType="list" size="l" />}
        mark={
          <>
            {scope.service('TavrikNewListsService').isListNew(list) && (
              <span class="tavrik-place-card__new">{text('PLACES.NEW')}</span>
            )}
            {news > 0 && <Count isNew value={news} />}
          </>
        }
        link={list.isBuilding ? { href: '#', onClick: tellOfImport } : stateLink(scope, getTarget())}
        hasMenu={!scope.service('AuthenticationService').isGuest()}
        makeMenu={() => dialogs.createDialog('ListContextMenuDialog', { list$, moreItems })}
      />
    )
  }
})
