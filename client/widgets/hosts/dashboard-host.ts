/** What people can do with every dashboard: add widgets, and have them arranged or left alone. */
import { ignoreCancel, type Observable, peek, type Scope, tavrikIsOnMobile, text } from '#client/core'
import { holdTypingFor, type MenuItems } from '#client/ui'
import { openArrangement, type WidgetArrangement } from '../framework/arrangement'
import type { Dashboard, WidgetRecord } from '../framework/widgets'

interface Input {
  dashboard: Dashboard
  stored$: Observable<readonly WidgetRecord[]>
  save: (widgets: readonly WidgetRecord[], before: readonly WidgetRecord[]) => void
  alwaysCompact$: Observable<boolean>
  isFixed$: Observable<boolean>
  /** Absent where both are given. */
  toggles?: { alwaysCompact(): void; fixed(): void }
}

export interface DashboardHost extends Pick<Input, 'dashboard' | 'isFixed$'> {
  arrangement: WidgetArrangement
  addWidget(): Promise<void>
  items(): MenuItems
  /** Given by what scrolls the widgets. */
  scrollToNew: { run?: (uuid: string) => void }
}

/** In milliseconds: until a new widget stands in the page. */
const afterAdding = 100

export function openDashboardHost(scope: Scope, given: Input): DashboardHost {
  const { dashboard, stored$, save, alwaysCompact$, isFixed$, toggles } = given
  const dialogs = scope.service('TavrikUiDialogService')
  const arrangement = openArrangement(scope, { stored$, alwaysCompact$, save })
  const urls = scope.service('TavrikUrlService')
  const scrollToNew: DashboardHost['scrollToNew'] = {}
  return {
    dashboard,
    arrangement,
    isFixed$,
    scrollToNew,
    async addWidget() {
      const widget = await dialogs
        .createDialog('TavrikCreateWidgetDialog', { widgets$: arrangement.widgets$, dashboard })
        .open()
        .catch(ignoreCancel)
      if (!widget) return
      const definition = scope.service('WidgetService').getWidgetDefinitionFor(widget.type)
      if (definition?.beginsWithWriting && !tavrikIsOnMobile) {
        const typing = holdTypingFor(widget.uuid)
        urls.onceLeft(peek(urls.state$), typing.drop)
      }
      arrangement.add(widget)
      scope.after(afterAdding, () => scrollToNew.run?.(widget.uuid))
    },
    items: () => [
      { title: text('WIDGETS.COMPACT'), icon: 'layout-grid', onPress: arrangement.compact },
      toggles && {
        title: text('WIDGETS.ALWAYS_COMPACT'),
        icon: 'arrows-minimize',
        isSelected: alwaysCompact$.getValue(),
        onPress: toggles.alwaysCompact,
      },
      toggles && {
        title: text('WIDGETS.FIXED'),
        icon: 'lock',
        isSelected: isFixed$.getValue(),
        onPress: toggles.fixed,
      },
    ],
  }
}
