import { kebabCase } from 'es-toolkit'
import './personal-views.css'
import {
  allIdOf,
  component,
  directive,
  getIconClassNamesForViewType,
  ObservableValue,
  observeSize,
  peek,
  stateLink,
  text,
} from '#client/core'
import { Button, DialogToggle, findDialog, Icon, iconOf, Sortable } from '#client/ui'
import type { UserView } from '#contract/views'
import type texts from '#localization/en/personal-views.json'
import { userViewModi } from '#shared/views/view-types'
import { heightOfPersonalViews } from '../sidebar/content'

declare module '#client/core' {
  interface Texts extends PersonalViewTexts {}
}
type PersonalViewTexts = typeof texts

const key = 'personal-views'
const elementNames = new Map(
  Object.entries(userViewModi).map(([name, type]) => [type, `tavrik-${kebabCase(name)}-view`] as const),
)

/** The user's views across all lists, in an order that they change by dragging. */
export const PersonalViews = component('tavrikNavigationPersonalViews', (_, scope) => {
  const collapse = scope.service('NavigationCollapseService')
  const store = scope.service('TavrikStore')
  const elements = scope.service('Elements')
  const { view$ } = scope.service('NavigationBarParameterService')
  const urls = scope.service('TavrikUrlService')
  const create = findDialog(scope, 'CreateUserViewDialog')
  const views$ = ObservableValue<readonly UserView[] | null>(null)
  const height$ = scope.PersistedObservableValue(heightOfPersonalViews)
  const measures = directive(
    observeSize({}, ({ outerHeight }) => {
      if (peek(views$)) height$.setValue(outerHeight)
    }),
  )
  scope.own(store.userViews().stream(views => views$.setValue(views)))

  return () => {
    const views = views$.getValue()
    const shown = (views ?? []).filter(({ type }) => elements.has(elementNames.get(type) ?? ''))
    const room = views ? undefined : { minHeight: `${peek(height$)}px` }
    if (!shown.length && !create) return <div ref={measures} style={room} />
    const isOpen = !collapse.isCollapsed({ key })
    const current = view$.getValue()?.uuid
    return (
      <div ref={measures} class="tavrik-navigation-personal-views" style={room}>
        <div class="tavrik-navigation-personal-views__header">
          <button
            type="button"
            class="tavrik-navigation-tree__header ui-nav-label"
            aria-expanded={isOpen}
            onClick={event => collapse.toggleCollapsed({ key, event })}
          >
            <span class="ui-truncate">{text('PERSONAL_VIEWS.TITLE')}</span>
            <Icon name={isOpen ? 'chevron-down' : 'chevron-right'} />
          </button>
          {create && (
            <DialogToggle
              opens={() => create({})}
              onResult={view => void urls.goToUserViewState({ viewAllId: allIdOf(view) })}
            >
              <Button kind="quiet" size="s" icon="plus" label={text('PERSONAL_VIEWS.NEW')} />
            </DialogToggle>
          )}
        </div>
        {isOpen && (
          <Sortable
            items={shown}
            axis="y"
            isWhole
            label={text('PERSONAL_VIEWS.TITLE')}
            onDrop={({ item, before }) =>
              store.dispatch(
                store.userViews().reorder({ toSortUuid: item.uuid, beforeAnchorUuid: before?.uuid ?? null }),
              )
            }
          >
            {view => (
              <a
                {...stateLink(
                  scope,
                  { name: 'userView', params: { viewAllId: allIdOf(view) } },
                  { class: 'ui-nav-row' },
                )}
                aria-current={view.uuid === current ? 'page' : undefined}
              >
                <Icon name={iconOf(getIconClassNamesForViewType(view.type)) ?? 'layout-list'} />
                <span class="ui-truncate" dir="auto">
                  {view.name}
                </span>
              </a>
            )}
          </Sortable>
        )}
      </div>
    )
  }
})
