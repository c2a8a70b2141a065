/** `MobileHomeScreenService`: which of its tabs the home screen of a phone shows. The footer below it chooses. */
import { ObservableValue, type TextKey } from '#client/core'
import type { IconName } from '#client/ui'

const tabs = {
  home: { key: 'home', icon: 'home', title: 'NAVIGATION.HOME' },
  activities: { key: 'activities', icon: 'activity', title: 'NAVIGATION.ACTIVITY' },
} as const satisfies Record<string, { key: string; icon: IconName; title: TextKey }>

export type MobileHomeScreenService = ReturnType<typeof makeMobileHomeScreenService>
declare module '#client/core' {
  interface Services {
    MobileHomeScreenService: MobileHomeScreenService
  }
}

export function makeMobileHomeScreenService() {
  const selectedTab$ = ObservableValue<(typeof tabs)[keyof typeof tabs]>(tabs.home)
  return {
    tabs,
    selectedTab$: selectedTab$.readOnly(),
    setSelectedTabKey: (key: keyof typeof tabs): void => selectedTab$.setValue(tabs[key]),
  }
}
