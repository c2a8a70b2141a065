import { component, type TextKey, text } from '#client/core'
import { Tab, Tabs } from '#client/ui'
import { type ActivityFilter, activityTypes } from '#shared/constants/data-model/activities'

const { FILTER } = activityTypes
const titles: { readonly [Filter in ActivityFilter]?: TextKey } = {
  [FILTER.NONE]: 'ACTIVITIES.ACTIVITIES',
  [FILTER.COMMENTS]: 'ACTIVITIES.COMMENTS',
  [FILTER.SYSTEM_MESSAGES]: 'ACTIVITIES.CHANGES',
}

interface FilterTabsProps {
  filters: readonly ActivityFilter[]
  filter: ActivityFilter
  onFilterSelected: (filter: ActivityFilter) => void
}

export const SelectActivityFilter = component<FilterTabsProps>(
  'tavrikSelectActivityFilter',
  ({ filters$, filter$, onFilterSelected }) =>
    () => (
      <Tabs
        label={text('ACTIVITIES.ACTIVITIES')}
        value={filter$.getValue()}
        onChange={filter => onFilterSelected(filter as ActivityFilter)}
      >
        {filters$.getValue().map(filter => (
          <Tab key={filter} of={filter}>
            {text(titles[filter] ?? 'ACTIVITIES.ACTIVITIES')}
          </Tab>
        ))}
      </Tabs>
    ),
)
