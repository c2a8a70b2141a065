import './gantt-view.css'
import { carryOut, component, directive, ObservableValue, peek, tavrikIsOnMobilePhone, text } from '#client/core'
import { countEntries, type ListViewProps, withoutDialogs } from '#client/lists'
import { Button, Count, Empty, Icon, Loaded, type MenuItems, MenuToggle, type RowTarget, rowDrags } from '#client/ui'
import { AddItemControl, type ColumnRow, EntryPanel, roomForPanel } from '#client/viewModi/framework'
import { type BesideColumns, Table } from '#client/viewModi/table'
import { nameOfUnit, TimeHeader, unitItems } from '#client/viewModi/workload'
import type { ListEntry } from '#contract/entries'
import { subentryKeysOf } from '#shared/entries/subentry-paths'
import { GanttBody } from './gantt-body'
import { type GanttController, makeGanttController } from './gantt-controller'
import { GanttWorkload } from './gantt-workload'

/** The plan lies over the table, and belongs to its grid. */
const row = { role: 'row' } as const

/** The tree of a list with its dates along the screen. */
export const GanttView = component<ListViewProps>('tavrikGanttView', ({ context$ }, scope) => {
  const context = peek(context$)
  const gantt = makeGanttController(scope, context)
  // Whoever opens the timeline of a list for the first time finds its entries there.
  const isOffered$ = ObservableValue<boolean | undefined>(undefined)
  scope.own(
    gantt.entries.loading.state$.stream(({ at }) => {
      if (at !== 'loaded' || peek(isOffered$) !== undefined) return
      isOffered$.setValue(!peek(gantt.connected$).length && peek(gantt.unconnected$).length > 0)
    }),
  )
  const { hasRoom$, measures } = roomForPanel(scope)
  const isAskedFor$ = ObservableValue<boolean | undefined>(undefined)
  const isPanelOpen$ = scope.ComputedObservableValue(
    () => isAskedFor$.getValue() ?? (isOffered$.getValue() === true && hasRoom$.getValue()),
  )
  const openPanel = (isOpen: boolean) => isAskedFor$.setValue(isOpen)
  // With the table, below which it stands.
  const isWorkloadShown$ = scope.ComputedObservableValue(
    () => gantt.settings$.getValue().showResourcePlanning && gantt.entries.loading.state$.getValue().at === 'loaded',
  )

  /** The list may have entries all the same. */
  const renderNothing = () => {
    const count = gantt.unconnected$.getValue().length
    if (!count) return null
    return (
      <Empty
        icon="chart-gantt"
        title={text('GANTT.WAITING.TITLE')}
        text={text('GANTT.WAITING.TEXT', { entries: countEntries(context.list$.getValue(), count) })}
      >
        {!isPanelOpen$.getValue() && <Button onPress={() => openPanel(true)}>{text('GANTT.WAITING.SHOW')}</Button>}
      </Empty>
    )
  }
  const beside: BesideColumns = {
    canvasWidth$: gantt.axis.canvasWidth$,
    leastColumnWidth: 85,
    renderBody: table => (
      <div {...row}>
        <GanttBody gantt={gantt} table={table} />
      </div>
    ),
    renderHeader: () => <GanttHeader gantt={gantt} />,
    renderNothing,
    valuesOfNewEntry: gantt.valuesOfNewEntry,
  }
  const tableContext = { ...context, view: gantt.tableView }
  const renderTable = () => <Table context={tableContext} entries={gantt.entries} beside={beside} />

  return () => (
    <div class="tavrik-gantt-view" ref={measures}>
      <Bar gantt={gantt} isPanelOpen={isPanelOpen$.getValue()} openPanel={openPanel} />
      <div class="tavrik-gantt-view__main">
        {isPanelOpen$.getValue() && <UnconnectedEntries gantt={gantt} onClose={() => openPanel(false)} />}
        <div class="tavrik-gantt-view__plan">
          <Loaded of={gantt.entries.loading}>{renderTable}</Loaded>
          {isWorkloadShown$.getValue() && <GanttWorkload gantt={gantt} />}
        </div>
      </div>
    </div>
  )
})

interface GanttProps {
  gantt: GanttController
}

/** Over the header of the table, whose columns it leaves free. */
const GanttHeader = component<GanttProps>('tavrikGanttViewHeader', ({ gantt$ }) => () => {
  const { axis } = gantt$.getValue()
  const fixedWidth = axis.fixedWidth$.getValue()
  const width = axis.viewportWidth$.getValue()
  return (
    <div
      class="tavrik-gantt-view__header"
      {...row}
      style={{ insetInlineStart: `${fixedWidth}px`, width: `${Math.max(width - fixedWidth, 0)}px` }}
    >
      <TimeHeader axis={axis} />
    </div>
  )
})

interface BarProps extends GanttProps {
  isPanelOpen: boolean
  openPanel: (isOpen: boolean) => void
}

const Bar = component<BarProps>('tavrikGanttViewBar', props => {
  const gantt = peek(props.gantt$)
  const { isPanelOpen$, openPanel } = props
  const { axis, settings$, saveSettings, canEdit$, unconnected$, secondaryDateElement$ } = gantt
  /** Then some of its buttons stand in the menu. */
  const isNarrow$ = ObservableValue(tavrikIsOnMobilePhone)
  const fits = directive((bar: HTMLElement) => {
    let widthOfAll = 0
    const observer = new ResizeObserver(() => {
      if (tavrikIsOnMobilePhone) return
      if (!peek(isNarrow$)) widthOfAll = bar.scrollWidth
      isNarrow$.setValue(widthOfAll > bar.clientWidth)
    })
    observer.observe(bar)
    return () => observer.disconnect()
  })
  const togglePanel = () => openPanel(!peek(isPanelOpen$))
  const toggle = (name: 'showCriticalPaths' | 'showResourcePlanning') => () =>
    saveSettings({ [name]: !peek(settings$)[name] })
  const adjust = () => carryOut(gantt.adjustDates())
  const moreItems = (): MenuItems => [
    canEdit$.getValue() && { title: text('ADJUST_DATES'), icon: 'calendar-cog', onPress: adjust },
    secondaryDateElement$.getValue() && {
      title: text('GANTT.SWAP_DATES'),
      icon: 'arrows-sort',
      onPress: gantt.switchPrimaryAndSecondayDate,
    },
    isNarrow$.getValue() && {
      title: text('GANTT.SHOW_CRITICAL_PATH'),
      isSelected: settings$.getValue().showCriticalPaths,
      onPress: toggle('showCriticalPaths'),
    },
    isNarrow$.getValue() && {
      title: text('GANTT.SHOW_WORKLOAD'),
      isSelected: settings$.getValue().showResourcePlanning,
      onPress: toggle('showResourcePlanning'),
    },
    isNarrow$.getValue() && {
      title: text('GANTT.UNCONNECTED'),
      value: String(unconnected$.getValue().length),
      onPress: togglePanel,
    },
  ]

  return () => {
    const { showCriticalPaths, showResourcePlanning } = settings$.getValue()
    return (
      <header class="ui-bar" ref={fits}>
        <Button onPress={() => axis.showToday()}>{text('DATE_AND_TIME.TODAY')}</Button>
        <MenuToggle items={() => unitItems(axis, saveSettings)} heading={text('SCALE')}>
          <Button kind="quiet">
            {nameOfUnit(axis.unit$.getValue())}
            <Icon name="chevron-down" />
          </Button>
        </MenuToggle>
        <span class="ui-push" />
        {!isNarrow$.getValue() && (
          <>
            <Button kind="quiet" aria-expanded={isPanelOpen$.getValue()} onPress={togglePanel}>
              {text('GANTT.UNCONNECTED')}
              <Count value={unconnected$.getValue().length} />
            </Button>
            <Button kind="quiet" aria-pressed={showCriticalPaths} onPress={toggle('showCriticalPaths')}>
              {text('GANTT.SHOW_CRITICAL_PATH')}
            </Button>
            <Button kind="quiet" aria-pressed={showResourcePlanning} onPress={toggle('showResourcePlanning')}>
              {text('GANTT.SHOW_WORKLOAD')}
            </Button>
          </>
        )}
        {moreItems().some(Boolean) && (
          <MenuToggle items={moreItems}>
            <Button kind="quiet" icon="dots" label={text('NAVIGATION.MORE')} />
          </MenuToggle>
        )}
      </header>
    )
  }
})

/** What is not part of the plan yet. Dragged over, it comes last, and today where it has no date. */
const UnconnectedEntries = component<GanttProps & { onClose: () => void }>(
  'tavrikGanttViewUnconnectedEntries',
  ({ gantt$, onClose }, scope) => {
    const gantt = peek(gantt$)
    const { context, unconnected$, canEdit$, subentriesElement$ } = gantt
    const { list$, listElements$ } = context
    const { canCreate$ } = withoutDialogs(scope, context)
    const collection = scope.service('CollectionService')
    const connect = (entry: ListEntry) => Promise.allSettled([gantt.connect(entry)])
    const drags = rowDrags<ColumnRow, string>({
      canDrag: row => row.type === 'entry' && peek(canEdit$),
      accepts: () => false,
      onDrop: () => undefined,
      findTarget(row, { x, y }): RowTarget | undefined {
        const element = document.elementsFromPoint(x, y).find(each => each.matches('.tavrik-table-view__grid'))
        if (!element || row.type !== 'entry') return undefined
        return { element, onDrop: () => connect(row.entry) }
      },
    })
    return () => (
      <EntryPanel
        title={text('GANTT.UNCONNECTED')}
        list$={list$}
        entries$={unconnected$}
        drags={drags}
        of="panel"
        onClose={onClose}
        renderTools={entry =>
          canEdit$.getValue() && (
            <Button size="s" onPress={() => void connect(entry)}>
              {text('GANTT.CONNECT')}
            </Button>
          )
        }
        renderToolsOfAll={found => {
          const dated = canEdit$.getValue() ? found.filter(gantt.hasDays) : []
          return (
            dated.length > 1 && (
              <p class="tavrik-entry-panel__search">
                <Button size="s" onPress={() => gantt.connectAll(dated)}>
                  {text('GANTT.CONNECT_DATED')}
                  <Count value={dated.length} />
                </Button>
              </p>
            )
          )
        }}
      >
        {canCreate$.getValue() && (
          <AddItemControl
            list$={list$}
            createListEntryPrototype={given => ({
              ...collection.getListEntryUpdateOrCreateParams({ ...given, listElements: peek(listElements$) }),
              [subentryKeysOf(peek(subentriesElement$)).connected]: false,
            })}
            isNewestFirst={false}
          />
        )}
      </EntryPanel>
    )
  },
)
