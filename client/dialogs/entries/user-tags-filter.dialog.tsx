import { ignoreCancel, text } from '#client/core'
import { loadUserTags, tavrikUserTagsFilterByTagId$ } from '#client/lists/tags'
import { DialogContent, DialogHeader, defineDialog, Icon, ListRow, ListSection, Loaded, load } from '#client/ui'

/** By which of their tags the user's view of tagged entries filters. */
export const UserTagsFilterDialog = defineDialog(
  'UserTagsFilterDialog',
  { size: 'small', isForm: false },
  (_, scope, $dialog) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const service = load(scope, () => loadUserTags(scope))
    const choose = (tagId: number | undefined) => {
      tavrikUserTagsFilterByTagId$.setValue(tagId)
      void $dialog.submit()
    }
    function openSettings(): void {
      void $dialog.cancel()
      void dialogs.show('UserTagsSettingsDialog').catch(ignoreCancel)
    }
    return () => (
      <>
        <DialogHeader title={text('USER_ADD_ONS.USER_TAGS.NAME')} />
        <DialogContent>
          <Loaded of={service}>
            {tags => (
              <ListSection>
                <ListRow
                  icon="star"
                  title={text('USER_TAGS.ANY')}
                  isSelected={tavrikUserTagsFilterByTagId$.getValue() === undefined}
                  onPress={() => choose(undefined)}
                />
                {tags.getTags().map(({ uuid, id, name, colorHex }) => (
                  <ListRow
                    key={uuid}
                    left={<Icon name="star-filled" color={colorHex} />}
                    title={name}
                    isSelected={tavrikUserTagsFilterByTagId$.getValue() === id}
                    onPress={() => choose(id)}
                  />
                ))}
              </ListSection>
            )}
          </Loaded>
          <ListSection>
            <ListRow icon="settings" title={text('USER_TAGS_CONTROL.HEADING')} opens="page" onPress={openSettings} />
          </ListSection>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    UserTagsFilterDialog: typeof UserTagsFilterDialog
  }
}
