/** `WidgetService`: which widgets there are, and how a new one begins. */
import { maxBy, sortBy } from 'es-toolkit'
import { type Needs, text } from '#client/core'
import { createUUID } from '#shared/utils/random'
import { presetGroups, type WidgetDefinition, type WidgetPreset, type WidgetRecord, type WidgetScope } from './widgets'

export type WidgetService = ReturnType<typeof makeWidgetService>

declare module '#client/core' {
  interface Services {
    WidgetService: WidgetService
  }
}

const files = import.meta.glob<{ default: WidgetDefinition }>('/client/widgets/**/*.widget.ts', { eager: true })

const groupingKeys = ['groupByLevel1ElementKey', 'groupByLevel2ElementKey'] as const
const formerKey = 'completionStatus'

function migrateWidget(widget: WidgetRecord): WidgetRecord {
  const { type, settings } = widget
  const former = groupingKeys.filter(key => settings?.[key] === formerKey)
  if (type !== 'chart' || !former.length) return widget
  return { ...widget, settings: { ...settings, ...Object.fromEntries(former.map(key => [key, 'taskStatus'])) } }
}

export function makeWidgetService({
  TavrikUrlService,
  BackgroundsService,
}: Needs<'TavrikUrlService' | 'BackgroundsService'>) {
  /** Read late: the definitions come from files that import this one. */
  const getAll = () => Object.values(files).map(file => file.default)
  return {
    getWidgetDefinitions: (widgetScope: WidgetScope): WidgetDefinition[] =>
      sortBy(
        getAll().filter(each => each.widgetScope === widgetScope || each.widgetScope === 'universal'),
        ['sortOrder'],
      ),
    getWidgetDefinitionFor: (type: string): WidgetDefinition | undefined => getAll().find(each => each.type === type),
    /** In the theme of this moment. */
    getWidgetImageUrl(fileName: string): string {
      const theme = BackgroundsService.isActiveBackgroundDark() ? 'dark' : 'light'
      return TavrikUrlService.getStaticPath(`images/${theme}/widgets/${fileName}`)
    },
    getPresetGroupsForScope: (widgetScope: WidgetScope) =>
      presetGroups.filter(({ id }) => widgetScope !== 'listView' || (id !== 'lists' && id !== 'calendar')),
    /** Brings what was stored by older versions up to date. What needs nothing stays the same object. */
    migrateWidgets: (widgets: readonly WidgetRecord[]): WidgetRecord[] => widgets.map(migrateWidget),
    /** Below all others, at the left edge. */
    buildWidgetForPreset({
      widgets,
      preset,
    }: {
      widgets: readonly WidgetRecord[]
      preset: WidgetPreset
    }): WidgetRecord {
      const endOf = ({ offsetTop = 0, height = 0 }: WidgetRecord) => offsetTop + height
      const lowest = maxBy(widgets, endOf)
      const { widgetType, translateId, translateValues, columns = 6, height = 300, settings = {} } = preset
      return {
        uuid: createUUID(),
        type: widgetType,
        title: text(translateId, translateValues as never),
        columns,
        height,
        offsetColumns: 0,
        offsetTop: lowest ? endOf(lowest) : 0,
        settings: { ...settings },
      }
    },
  }
}
