import { component, ObservableValue, peek, stateLink, tavrikIsOnMobile, text } from '#client/core'
import { PlaceCard } from '#client/lists'
import { NavigationBar } from '#client/navigation'
import {
  Button,
  DialogToggle,
  Empty,
  Loaded,
  load,
  MenuToggle,
  openUnderNotice,
  partialResult,
  ResourceIcon,
  ScrollPane,
  Sortable,
} from '#client/ui'
import type { List } from '#contract/lists'
import type { ListView } from '#contract/views'
import { TavrikError } from '#shared/errors/errors'
import { isWorkspaceFolder } from '#shared/lists/resource-types'
import { makeListDrags } from '../classic/list-drags'
import { cardsClass, Section, SkeletonSections } from '../frame'
import { chooseOrder, findFormFolders, type ListOrder, type StatisticsByListId, sortOptions } from './forms-of-folders'

/** On a bad line a list can take so long. */
const maxFillingMs = 120_000

/** Where the forms of an organization are found: the folders with the lists that have one. */
export const FormsHomeScreen = component('tavrikFormsHomeScreen', (_, scope) => {
  const store = scope.service('TavrikStore')
  const urls = scope.service('TavrikUrlService')
  const dialogs = scope.service('TavrikUiDialogService')
  const { workspaces$ } = scope.service('SelectedOrganizationService')
  const { getTranslateValues } = scope.service('AppRules')
  const { appType } = scope.service('globals')
  const formats = scope.service('FormatService')
  const drags = makeListDrags(scope)
  const statistics = load(scope, [], async () => {
    const figures = await store.globalEntries().loadStatisticsForFormsApp()
    const lists = peek(workspaces$).flatMap(workspace => (isWorkspaceFolder(workspace) ? (workspace.lists ?? []) : []))
    const error = new TavrikError('NOT_AVAILABLE_OFFLINE')
    const missing = lists.flatMap(({ id, isBuilding }) => (isBuilding || id in figures ? [] : { listId: id, error }))
    return partialResult<StatisticsByListId>(figures, { missing, retry: () => statistics.reload() })
  })
  /** The places may come after the figures, when their request got lost: the lists in them would have none. */
  const listIds$ = scope.ComputedObservableValue(() =>
    workspaces$
      .getValue()
      .flatMap(({ lists = [] }) => lists.map(({ id }) => id))
      .join(),
  )
  const isFilling$ = ObservableValue(false)
  scope.own(
    listIds$.onChange(() => {
      isFilling$.setValue(true)
      statistics.reload()
    }),
  )
  /** On a device that has only begun to fetch the lists their figures appear one by one. Some are too long to be kept. */
  const openedAt = performance.now()
  let stopWaiting = () => {}
  scope.own(
    statistics.state$.onChange(state => {
      if (state.at === 'loading') return
      const figures = state.at === 'loaded' ? openUnderNotice(state.value) : undefined
      const isWhole =
        !figures ||
        peek(workspaces$).every(({ lists = [] }) => lists.every(({ id }) => figures[id]?.entries !== undefined))
      const passed = performance.now() - openedAt
      isFilling$.setValue(!isWhole && passed < maxFillingMs)
      stopWaiting()
      if (!isWhole) stopWaiting = scope.after(Math.max(passed / 10, 1500), statistics.reload)
    }),
  )
  const orderBy$ = scope.PersistedObservableValue<ListOrder>({
    key: 'tavrik-forms-home-screen-lists-order-by',
    value: { key: 'name', direction: 'asc' },
  })
  const isByHand$ = scope.ComputedObservableValue(() => {
    const { key, direction } = orderBy$.getValue()
    return key === 'sortOrder' && direction === 'asc'
  })

  function summarize(list: List, all: StatisticsByListId): string {
    const { users, groups = 0, entries, lastUpdated } = all[list.id] ?? {}
    return [
      users !== undefined && (groups ? text('USER_AND_GROUP_COUNT', { users, groups }) : text('USER_COUNT', { users })),
      entries !== undefined && text('ENTRY_COUNT', { count: entries, ...getTranslateValues({ list }) }),
      lastUpdated && text('FORMS_HOME.UPDATED', { date: formats.dateLocaleHumanized(lastUpdated) }),
    ]
      .filter(Boolean)
      .join(' · ')
  }
  function openForm(view: ListView): void {
    const list = peek(scope.service('WorkspacesAndListsLiveCache').listsById$)[view.listId]
    void urls.goToViewState({ listShortId: list?.shortId, viewShortId: view.shortId ?? view.uuid })
  }
  const sorting = () =>
    sortOptions.map(option => {
      const { key, direction } = orderBy$.getValue()
      const isSelected = option.key === key
      return {
        title: text(option.translateId, { ...getTranslateValues({}) }),
        icon: isSelected ? (direction === 'asc' ? 'sort-ascending' : 'sort-descending') : option.icon,
        isSelected,
        onPress: () => orderBy$.setValue(chooseOrder(peek(orderBy$), option)),
      } as const
    })

  return () => (
    <main class="ui-sheet">
      <NavigationBar hasLine title={text('FORMS_HOME.TITLE')}>
        <span class="ui-push" />
        <MenuToggle heading={text('FORMS_HOME.SORT_BY')} items={sorting}>
          <Button kind="quiet" icon="arrows-sort" label={text('FORMS_HOME.SORT_BY')} />
        </MenuToggle>
        <DialogToggle opens={() => dialogs.createDialog('CreateFormViewDialog', {})} onResult={openForm}>
          <Button kind="primary" icon="plus">
            <span class="ui-word">{text('FORMS_HOME.NEW_FORM')}</span>
          </Button>
        </DialogToggle>
      </NavigationBar>
      <ScrollPane class="tavrik-workspaces ui-scroll" axis="y" isPrimary="forms-home">
        <div class="tavrik-workspaces__column" aria-busy={isFilling$.getValue()}>
          <Loaded of={statistics} skeleton={<SkeletonSections />}>
            {figures => {
              const folders = findFormFolders({
                workspaces: workspaces$.getValue(),
                statistics: figures,
                appType,
                order: orderBy$.getValue(),
              })
              if (!folders.length)
                return (
                  <Empty icon="forms" title={text('FORMS_HOME.EMPTY.TITLE')} text={text('FORMS_HOME.EMPTY.TEXT')} />
                )
              return folders.map(workspace => (
                <Section
                  key={workspace.uuid}
                  title={workspace.name}
                  more={
                    <Button
                      kind="quiet"
                      icon="settings"
                      label={text('FORMS_HOME.FOLDER_SETTINGS', { name: workspace.name })}
                      onPress={() => void dialogs.show('WorkspaceDialog', { workspace })}
                    />
                  }
                >
                  <Sortable
                    class={cardsClass}
                    set={drags}
                    of={workspace.id}
                    label={workspace.name}
                    items={workspace.lists ?? []}
                    isDisabled={tavrikIsOnMobile || !isByHand$.getValue()}
                  >
                    {list => (
                      <PlaceCard
                        name={list.name}
                        subtitle={summarize(list, figures)}
                        tile={<ResourceIcon resource={list} resourceType="list" size="l" />}
                        link={stateLink(
                          scope,
                          urls.getViewState({
                            listShortId: list.shortId,
                            listName: list.name,
                            viewShortId: figures[list.id]?.formViewId,
                          }),
                        )}
                      />
                    )}
                  </Sortable>
                  {!workspace.lists?.length && <p class="tavrik-workspaces__note">{text('FORMS_HOME.EMPTY.TITLE')}</p>}
                </Section>
              ))
            }}
          </Loaded>
        </div>
      </ScrollPane>
    </main>
  )
})
