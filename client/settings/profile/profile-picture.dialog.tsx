import { CurrentUserAvatar } from '#client/account'
import { carryOut, peek, text } from '#client/core'
import { DialogContent, defineDialog, FileInput, ListRow, ListSection, List as Rows } from '#client/ui'

/** The picture that others see, or the initials in its place. */
export const ProfilePictureDialog = defineDialog(
  'ProfilePictureDialog',
  { isForm: false, size: 'small', title: () => text('PROFILE.SETTINGS.CHANGE_PICTURE') },
  (_, scope) => {
    const { currentUser$ } = scope.service('AuthenticationService')
    const { updateProfile, uploadProfileImage } = scope.service('ProfileSettingsService')
    const prefer = (isImagePreferred: boolean) => {
      const user = peek(currentUser$)
      if (user?.isImagePreferred !== isImagePreferred) carryOut(updateProfile({ isImagePreferred }))
    }
    return () => {
      const user = currentUser$.getValue()
      const hasPicture = Boolean(user?.imageLink)
      const showsPicture = hasPicture && user?.isImagePreferred === true
      return (
        <DialogContent>
          <Rows>
            <ListSection>
              <ListRow left={<CurrentUserAvatar size="l" />} title={user?.fullname} subTitle={user?.username} />
            </ListSection>
            <FileInput accept="image/*" icon="upload" onChange={([file]) => uploadProfileImage(file)}>
              {text('PROFILE.SETTINGS.UPLOAD_PICTURE')}
            </FileInput>
            {hasPicture && (
              <ListSection>
                <ListRow
                  title={text('PROFILE.SETTINGS.SHOW_PICTURE')}
                  isSelected={showsPicture}
                  onPress={() => prefer(true)}
                />
                <ListRow
                  title={text('PROFILE.SETTINGS.SHOW_INITIALS')}
                  isSelected={!showsPicture}
                  onPress={() => prefer(false)}
                />
                <ListRow
                  kind="destructive"
                  icon="trash"
                  title={text('PROFILE.SETTINGS.REMOVE_PICTURE')}
                  onPress={() => updateProfile({ imageLink: null, isImagePreferred: false })}
                />
              </ListSection>
            )}
          </Rows>
        </DialogContent>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ProfilePictureDialog: typeof ProfilePictureDialog
  }
}
