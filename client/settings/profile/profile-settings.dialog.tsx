import { text } from '#client/core'
import { DialogContent, DialogToggle, defineDialog, ListRow, ListSection } from '#client/ui'
import { EditUserProfileRows } from './edit-user-profile-rows'
import { EmailRows } from './email-rows'
import { ProfileLocaleSettings } from './locale-settings'
import { NewsletterRow } from './newsletter-row'
import { followOwnAccountRights } from './own-account-rights'
import { ProfileField } from './profile-fields'

export const ProfileSettingsDialog = defineDialog(
  'ProfileSettingsDialog',
  { isForm: false, title: () => text('PROFILE.SETTINGS.TITLE') },
  (_, scope, $dialog) => {
    const [{ currentUser$ }, { updateProfile, updateUser }] = [
      scope.service('AuthenticationService'),
      scope.service('ProfileSettingsService'),
    ]
    const dialogs = scope.service('TavrikUiDialogService')
    const canChange = followOwnAccountRights(scope)
    const saveName: typeof updateProfile = updates => updateProfile(updates, { manualErrorHandling: true })
    return () => {
      const user = currentUser$.getValue()
      return (
        <DialogContent>
          {user && (
            <EditUserProfileRows
              user={user}
              updateUser={updateUser}
              canEditFullname={canChange('canUsersChangeTheirNames')}
            >
              <ListSection>
                <ProfileField
                  name="username"
                  user={user}
                  save={saveName}
                  canEdit={canChange('canUsersChangeTheirUsernames')}
                />
                <ProfileField name="initials" user={user} save={saveName} />
                <DialogToggle opens={() => dialogs.createDialog('ProfilePictureDialog')}>
                  <ListRow tag="button" icon="photo" title={text('PROFILE.SETTINGS.CHANGE_PICTURE')} opens="page" />
                </DialogToggle>
              </ListSection>
              <EmailRows />
              <NewsletterRow />
              <ProfileLocaleSettings />
              <ListSection>
                <DialogToggle
                  opens={() =>
                    dialogs.createDialog('UserInstalledAppsDialog', {}, { containerKey: $dialog.containerKey })
                  }
                >
                  <ListRow tag="button" icon="apps" title={text('INSTALLED_APPS.TITLE')} opens="page" />
                </DialogToggle>
              </ListSection>
            </EditUserProfileRows>
          )}
        </DialogContent>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ProfileSettingsDialog: typeof ProfileSettingsDialog
  }
}
