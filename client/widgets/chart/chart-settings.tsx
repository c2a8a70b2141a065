import { component, ObservableValue, peek, text } from '#client/core'
import { DefaultListFilter, ListFilter } from '#client/filters'
import { DialogToggle, type IconName, ListRow, ListSection, SwitchRow } from '#client/ui'
import type { FilterTree } from '#contract/entries'
import {
  ChoiceRow,
  describeFilter,
  WidgetSourceFilterSettings,
  WidgetVirtualFilterSettings,
} from '../framework/settings-rows'
import type { WidgetSettingsProps } from '../framework/widgets'
import { openChartKind, readChartSettings } from './chart-kind'
import { hasSlices, tavrikChartTypes } from './chart-types'

/** What a chart counts, and how it divides that. */
export const ChartWidgetSettings = component<WidgetSettingsProps>('tavrikChartWidgetSettings', (props, scope) => {
  const { settings$, change, nameAfter } = props
  const dashboard = peek(props.dashboard$)
  const kind = openChartKind(scope, dashboard)
  const groups$ = scope.ComputedObservableValue(() => readChartSettings(kind, settings$.getValue()).first?.name)
  scope.own(groups$.stream(name => name && nameAfter(name)))
  const { first, second, measure } = kind.names
  const usual = { settings$, change, dashboard, supportedLists$: props.supportedLists$ }
  return () => {
    const settings = readChartSettings(kind, settings$.getValue())
    const axes = kind.axes$.getValue() ?? []
    const describe = ({ name, icon }: { name: string; icon?: IconName }) => ({ title: name, icon })
    return (
      <>
        <ListSection>
          <ChoiceRow
            title={text('WIDGETS.CHART.TYPE')}
            options={tavrikChartTypes}
            value={tavrikChartTypes.find(({ key }) => key === settings.type)}
            describe={({ translateId, icon }) => ({ title: text(translateId), icon })}
            onChoose={type => change({ chartTypeKey: type?.key })}
          />
          {axes.length > 0 && (
            <ChoiceRow
              title={text('WIDGETS.CHART.GROUP_BY')}
              options={axes}
              value={settings.first}
              describe={describe}
              onChoose={axis => change({ [first]: axis?.key })}
            />
          )}
          {settings.type === 'bar' && axes.length > 1 && (
            <ChoiceRow
              title={text('WIDGETS.CHART.THEN_BY')}
              options={axes.filter(axis => axis !== settings.first)}
              value={settings.second}
              none={text('NO_SELECTION')}
              describe={describe}
              onChoose={axis => change({ [second]: axis?.key ?? null })}
            />
          )}
          <ChoiceRow
            title={text('MEASURE')}
            options={kind.measures$.getValue()}
            value={kind.measures$.getValue().find(({ key }) => key === settings.measure.key)}
            describe={describe}
            onChoose={chosen => change({ [measure]: chosen?.key })}
          />
          {hasSlices(settings.type) && (
            <SwitchRow
              title={text('WIDGETS.CHART.LEGEND')}
              value={settings.hasLegend}
              onChange={showLegend => change({ showLegend })}
            />
          )}
        </ListSection>
        {dashboard.scope === 'listView' ? (
          <ListSection>
            <ListFilterRow {...usual} />
          </ListSection>
        ) : (
          <>
            <WidgetSourceFilterSettings {...usual} />
            <ListSection>
              <WidgetVirtualFilterSettings {...usual} />
            </ListSection>
          </>
        )}
      </>
    )
  }
})

/** On the dashboard of a list the filter knows all its fields. */
const ListFilterRow = component<WidgetSettingsProps>('tavrikListChartFilterRow', (props, scope) => {
  const { settings$, change } = props
  const dashboard = peek(props.dashboard$)
  const dialogs = scope.service('TavrikUiDialogService')
  const store = scope.service('TavrikStore')
  const { currentUser$, getCurrentUserId } = scope.service('AuthenticationService')
  const currentUserId = getCurrentUserId()
  const tree$ = ObservableValue<FilterTree | null>((peek(settings$).filter as FilterTree | null | undefined) ?? null)

  async function opens() {
    const [list] = peek(dashboard.lists$)
    if (!list) return null
    const listId = list.id
    const listElements = await store.elements({ listId }).load()
    const stored = peek(tree$)
    const filter = stored
      ? ListFilter.deserializeFromJSON({ listId, userId: currentUserId, name: '', filterTree: stored }, listElements)
      : DefaultListFilter({ currentUser: peek(currentUser$), list })
    const filter$ = ObservableValue(filter)
    filter$.onChange(changed => {
      const filterTree = changed.buildFilterCriteria()
      tree$.setValue(filterTree)
      change({ filter: filterTree })
    })
    return dialogs.createDialog('FilterDialog', { filter$, list, listElements })
  }
  const getNames = () => ({
    ...scope.service('AppRules').getTranslateValues({ list: dashboard.lists$.getValue()[0] }),
  })
  return () => (
    <DialogToggle opens={opens}>
      <ListRow
        tag="button"
        icon="filter"
        opens="page"
        title={text('WIDGETS.FILTER')}
        right={describeFilter(tree$.getValue(), getNames())}
      />
    </DialogToggle>
  )
})
