import { type Observable, text } from '#client/core'
import { defineDialog } from '#client/ui'
import type { OrganizationResources } from '#contract/organizations'
import { ExportPage } from './export-page'
import { tableOfGroups } from './tables'

export const ExportOrganizationGroupsDialog = defineDialog<{ resources$: Observable<OrganizationResources> }>(
  'ExportOrganizationGroupsDialog',
  { isForm: false, size: 'large' },
  ({ resources$ }, scope) => {
    const { getGroupName } = scope.service('TavrikOrganizationService')
    const formats = scope.service('FormatService')
    const formatMoment = (moment: string) => formats.dateLocale(moment, true)
    return () => {
      const table = tableOfGroups(resources$.getValue(), { getGroupName, formatMoment })
      return (
        <ExportPage
          title={text('EXPORT_GROUPS')}
          summary={text('EXPORTED_GROUPS_COUNT', { groups: table.data.length })}
          table={table}
          filename="groups.csv"
        />
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ExportOrganizationGroupsDialog: typeof ExportOrganizationGroupsDialog
  }
}
