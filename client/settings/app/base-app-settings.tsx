import { component, peek, text } from '#client/core'
import { ListRow, ListSection, SwitchRow } from '#client/ui'
import { ChoiceRow } from '../choice-row'
import { StartScreenSettings } from './start-screen-settings'

/** How the base app behaves for this person, on every device. */
export const BaseAppSettings = component('tavrikBaseAppSettings', (_, scope) => {
  const { getUserSettings, updateUserSettings, userSettings$ } = scope.service('AuthenticationService')
  const store = scope.service('TavrikStore')
  const places = {
    lowest: 'PROFILE.SETTINGS.DEFAULT_SORT_ORDER_LOWEST',
    highest: 'PROFILE.SETTINGS.DEFAULT_SORT_ORDER_HIGHEST',
  } as const
  const isSoundEnabled$ = scope.ComputedObservableValue(() => userSettings$.getValue().soundEnabled === true)

  async function resetOnboarding(): Promise<void> {
    await store.dispatch(store.currentUser().resetOnboarding())
    scope.service('ToastService').success(text('PROFILE.SETTINGS.ONBOARDING.SUCCESS'))
  }
  return () => {
    const { defaultSortOrderForNewEntries, sortedWorkspaceIds } = getUserSettings()
    const place = defaultSortOrderForNewEntries === 'highest' ? 'highest' : 'lowest'
    return (
      <>
        <ListSection>
          <StartScreenSettings />
          <ChoiceRow
            title={text('PROFILE.SETTINGS.DEFAULT_SORT_ORDER')}
            value={text(places[place])}
            items={() =>
              (['lowest', 'highest'] as const).map(each => ({
                title: text(places[each]),
                isSelected: each === place,
                onPress: () => void updateUserSettings({ defaultSortOrderForNewEntries: each }),
              }))
            }
          />
          <SwitchRow
            title={text('APP_SETTINGS.SOUNDS')}
            value={isSoundEnabled$.getValue()}
            onChange={() => void updateUserSettings({ soundEnabled: !peek(isSoundEnabled$) })}
          />
        </ListSection>
        <ListSection>
          {Array.isArray(sortedWorkspaceIds) && (
            <ListRow
              kind="action"
              icon="sort-ascending-letters"
              title={text('APP_SETTINGS.RESET_FOLDER_ORDER')}
              onPress={() => void updateUserSettings({ sortedWorkspaceIds: null } as never)}
            />
          )}
          <ListRow
            kind="action"
            icon="bulb"
            title={text('APP_SETTINGS.SHOW_HINTS_AGAIN')}
            onPress={() => resetOnboarding()}
          />
        </ListSection>
      </>
    )
  }
})
