import { text } from '#client/core'
import { DialogContent, defineDialog } from '#client/ui'
import { EditUserProfileRows } from './edit-user-profile-rows'
import { ProfileLocaleSettings } from './locale-settings'

export const ProfileSettingsDialog = defineDialog(
  'ProfileSettingsDialog',
  { isForm: false, title: () => text('PROFILE.SETTINGS.TITLE') },
  (_, scope) => {
    const [{ currentUser$ }, { updateUser }] = [
      scope.service('AuthenticationService'),
      scope.service('ProfileSettingsService'),
    ]
    return () => {
      const user = currentUser$.getValue()
      return (
        <DialogContent>
          {user && (
            <EditUserProfileRows user={user} updateUser={updateUser}>
              <ProfileLocaleSettings />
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
