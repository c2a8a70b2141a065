/** What the server notes of every entry: who did something to it, and when. */
import { tip } from '#client/ui'
import { defineFieldView, type FieldView, type FieldViews } from '../field-view'
import { getValueText } from '../value-text'
import { getHumanizedDate } from './humanized-date'

const moment = (key: 'created_at' | 'updated_at' | 'deprecated_at', iconClassNames: string): FieldView => ({
  iconClassNames,
  Cell: props => (
    <span dir="auto" class="ui-date ui-truncate" {...tip(getValueText(props))}>
      {getHumanizedDate(props.entry[key], props.context)}
    </span>
  ),
})

const person = (key: 'created_by_displayname' | 'updated_by_displayname' | 'deprecated_by_displayname'): FieldView => ({
  iconClassNames: 'ti ti-members-o',
  Cell: ({ entry }) => (
    <span class="ui-truncate" dir="auto">
      {entry[key]}
    </span>
  ),
})

export default {
  ...defineFieldView('Created_at', moment('created_at', 'ti ti-created')),
  ...defineFieldView('Updated_at', moment('updated_at', 'ti ti-updated')),
  ...defineFieldView('Deprecated_at', moment('deprecated_at', 'ti ti-calendar')),
  ...defineFieldView('Created_by', person('created_by_displayname')),
  ...defineFieldView('Updated_by', person('updated_by_displayname')),
  ...defineFieldView('Deprecated_by', person('deprecated_by_displayname')),
} satisfies FieldViews
