import { text } from '#client/core'
import { loadUserTags, tavrikUserTagsFilterByTagId$ } from '#client/lists/tags'
import { DialogContent, DialogHeader, defineDialog, Icon, ListRow, ListSection, Loaded, load } from '#client/ui'

/** By which of their tags the user's view of tagged entries filters. */
export const UserTagsFilterDialog = defineDialog(
  'UserTagsFilterDialog',
  { size: 'small', isForm: false },
  (_, scope, $dialog) => {
    const service = load(scope, () => loadUserTags(scope))
    const choose = (tagId: number | undefined) => {
      tavrikUserTagsFilterByTagId$.setValue(tagId)
      void $dialog.submit()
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
