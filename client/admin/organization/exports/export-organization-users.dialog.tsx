import { type Observable, text } from '#client/core'
import { defineDialog } from '#client/ui'
import type { OrganizationResources } from '#contract/organizations'
import { ExportPage } from './export-page'
import { tableOfUsers } from './tables'

export const ExportOrganizationUsersDialog = defineDialog<{ resources$: Observable<OrganizationResources> }>(
  'ExportOrganizationUsersDialog',
  { isForm: false, size: 'large' },
  ({ resources$ }, scope) => {
    const { getGroupName } = scope.service('TavrikOrganizationService')
    const formats = scope.service('FormatService')
    const formatMoment = (moment: string) => formats.dateLocale(moment, true)
    return () => {
      const table = tableOfUsers(resources$.getValue(), { getGroupName, formatMoment })
      return (
        <ExportPage
          title={text('EXPORT_USERS')}
          summary={text('EXPORTED_USER_COUNT', { users: table.data.length })}
          table={table}
          filename="users.csv"
        />
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ExportOrganizationUsersDialog: typeof ExportOrganizationUsersDialog
  }
}
