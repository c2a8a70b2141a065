/** By which fields a timeline places its bars and counts hours, and what a working day is. */
import { fieldViewOf } from '#client/controls'
import { component, ObservableValue, peek, text } from '#client/core'
import type { ViewSettingsProps } from '#client/lists'
import { FieldRow, iconOf, ListRow, ListSection, type MenuItems, MenuToggle, NumberInput, SwitchRow } from '#client/ui'
import type { ListElement } from '#contract/lists'
import {
  findGanttField,
  type GanttFieldSetting,
  type GanttSettings,
  ganttFields,
  isOfType,
  isOptional,
  readGanttSettings,
} from './gantt-settings'

const rows = [
  ['dateElementShortId', 'GANTT.DATE'],
  ['secondaryDateElementShortId', 'GANTT.SECOND_DATE'],
  ['subentriesElementShortId', 'GANTT.TREE'],
  ['assignmentsElementShortId', 'GANTT.ASSIGNMENTS'],
  ['workloadElementShortId', 'GANTT.HOURS'],
] as const satisfies readonly [GanttFieldSetting, string][]
const switches = [
  ['autoAdjustDatesOfSubentries', 'GANTT.MOVE_SUBENTRIES'],
  ['excludeSaturdays', 'GANTT.FREE_SATURDAYS'],
  ['excludeSundays', 'GANTT.FREE_SUNDAYS'],
] as const satisfies readonly [keyof GanttSettings, string][]

export const GanttViewSettings = component<ViewSettingsProps>('tavrikGanttViewSettings', (props, scope) => {
  const view = peek(props.view$)
  const listElements$ = ObservableValue<readonly ListElement[]>([])
  const elements = scope.service('TavrikStore').elements({ listId: peek(props.list$).id })
  scope.own(elements.subscribe(({ elements }) => listElements$.setValue(elements)))
  void elements.load().then(
    loaded => listElements$.setValue(loaded),
    () => {},
  )
  const settings$ = scope.ComputedObservableValue(() => readGanttSettings(view.settings$.getValue()))
  const present = (name: GanttFieldSetting) => findGanttField(listElements$.getValue(), view.settings$.getValue(), name)
  const items = (name: GanttFieldSetting) => (): MenuItems => [
    ...listElements$
      .getValue()
      .filter(element => isOfType(element, ganttFields[name]))
      .map(element => ({
        title: element.name,
        icon: iconOf(fieldViewOf(element).iconClassNames),
        isSelected: element.uuid === present(name)?.uuid,
        onPress: () => view.extendSettings({ [name]: element.shortId }),
      })),
    isOptional(name) && {
      title: text('GANTT.NONE'),
      isSelected: present(name) === null,
      onPress: () => view.extendSettings({ [name]: null }),
    },
  ]
  const hours$ = ObservableValue<number | null>(peek(settings$).maxWorkloadPerDayAndUser)
  scope.own(
    hours$.onChange(hours => {
      if (hours !== null && hours >= 0 && hours <= 24) view.extendSettings({ maxWorkloadPerDayAndUser: hours })
    }),
  )

  return () => (
    <>
      <ListSection>
        {rows.map(([name, title]) => (
          <MenuToggle key={name} items={items(name)} heading={text(title)}>
            <ListRow
              tag="button"
              opens="dropdown"
              title={text(title)}
              right={present(name)?.name ?? text('GANTT.NONE')}
            />
          </MenuToggle>
        ))}
      </ListSection>
      <ListSection>
        {switches.map(([name, title]) => (
          <SwitchRow
            key={name}
            title={text(title)}
            value={settings$.getValue()[name]}
            onChange={value => view.extendSettings({ [name]: value })}
          />
        ))}
        <FieldRow label={text('GANTT.HOURS_PER_DAY')}>
          <NumberInput value$={hours$} min={0} max={24} />
        </FieldRow>
      </ListSection>
    </>
  )
})
