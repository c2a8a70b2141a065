/** What the server notes of every entry: who did something to it, and when. */
import { tip } from '#client/ui'
import { getDateDisplayString } from '#shared/dates/display'
import { type CellProps, defineFieldView, type FieldView, type FieldViews } from '../field-view'
import { getHumanizedDate } from './humanized-date'

const moment = (key: 'created_at' | 'updated_at' | 'deprecated_at', iconClassNames: string): FieldView => {
  const full = ({ entry, context }: CellProps) =>
    getDateDisplayString({
      startDate: entry[key],
      hasTime: true,
      timezone: context.timezone,
      userSettings: context.settings,
    }) ?? ''
  return {
    iconClassNames,
    Cell: props => (
      <span dir="auto" class="ui-date ui-truncate" {...tip(full(props))}>
        {getHumanizedDate(props.entry[key], props.context)}
      </span>
    ),
    text: full,
  }
}

const person = (key: 'created_by_displayname' | 'updated_by_displayname' | 'deprecated_by_displayname'): FieldView => ({
  iconClassNames: 'ti ti-members-o',
  Cell: ({ entry }) => (
    <span class="ui-truncate" dir="auto">
      {entry[key]}
    </span>
  ),
  text: ({ entry }) => entry[key] ?? '',
})

export default {
  ...defineFieldView('Created_at', moment('created_at', 'ti ti-created')),
  ...defineFieldView('Updated_at', moment('updated_at', 'ti ti-updated')),
  ...defineFieldView('Deprecated_at', moment('deprecated_at', 'ti ti-calendar')),
  ...defineFieldView('Created_by', person('created_by_displayname')),
  ...defineFieldView('Updated_by', person('updated_by_displayname')),
  ...defineFieldView('Deprecated_by', person('deprecated_by_displayname')),
} satisfies FieldViews
