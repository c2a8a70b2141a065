import { ObservableValue, peek, text } from '#client/core'
import {
  DialogContent,
  DialogToggle,
  defineDialog,
  ListRow,
  ListSection,
  Loaded,
  load,
  ResourceIconSettings,
  SavedTextRow,
} from '#client/ui'
import { followOrganization } from './administer'

/** What an organization is called, and who is in it as a table. */
export const OrganizationSettingsDialog = defineDialog<{ organizationId: number }>(
  'OrganizationSettingsDialog',
  { isForm: false, title: () => text('ORGANIZATION_TABS.SETTINGS') },
  ({ organizationId$ }, scope, $dialog) => {
    const organizationId = peek(organizationId$)
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const organization$ = followOrganization(scope, organizationId)
    const accessor = store.organization({ id: organizationId })
    const resources = load(scope, () => accessor.loadResources())
    const beside = { containerKey: $dialog.containerKey }
    return () => {
      const organization = organization$.getValue()
      const { name, description } = organization
      return (
        <DialogContent>
          <ListSection>
            <SavedTextRow
              label={text('ADMINISTRATION.NAME')}
              value={name}
              isRequired
              onSave={(name, seen) => store.dispatch(accessor.update({ name, base: { values: { name: seen } } }))}
            />
            <SavedTextRow
              label={text('DESCRIPTION')}
              value={description ?? ''}
              isMultiline
              onSave={(description, seen) =>
                store.dispatch(accessor.update({ description, base: { values: { description: seen } } }))
              }
            />
          </ListSection>
          <ResourceIconSettings resource={organization} resourceType="organization" />
          <Loaded of={resources}>
            {loaded => {
              const resources$ = ObservableValue(loaded)
              return (
                <ListSection header={text('ADMINISTRATION.TABLES')}>
                  <DialogToggle
                    opens={() => dialogs.createDialog('ExportOrganizationUsersDialog', { resources$ }, beside)}
                  >
                    <ListRow tag="button" icon="users" title={text('EXPORT_USERS')} opens="page" />
                  </DialogToggle>
                  {loaded.groups.length > 0 && (
                    <DialogToggle
                      opens={() => dialogs.createDialog('ExportOrganizationGroupsDialog', { resources$ }, beside)}
                    >
                      <ListRow tag="button" icon="building" title={text('EXPORT_GROUPS')} opens="page" />
                    </DialogToggle>
                  )}
                </ListSection>
              )
            }}
          </Loaded>
        </DialogContent>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    OrganizationSettingsDialog: typeof OrganizationSettingsDialog
  }
}
