import { ObservableValue, peek, text } from '#client/core'
import { loadUserTags, newTagColor, type UserTagsService } from '#client/lists/tags'
import {
  Button,
  DialogContent,
  DialogHeader,
  DialogToggle,
  defineDialog,
  Icon,
  Input,
  ListRow,
  ListSection,
  Loaded,
  load,
} from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { UserTag } from '#contract/tags'

interface UserTagsInput {
  listEntry: ListEntry
  /** Leads to the settings of the tags. */
  showAddonOptionsButton?: boolean
  onTagAssigned?: (tag: UserTag) => void
}

/** The user's own tags on one entry. */
export const UserTagsDialog = defineDialog<UserTagsInput>(
  'UserTagsDialog',
  { size: 'small', isForm: false },
  ({ listEntry$, showAddonOptionsButton$, onTagAssigned }, scope) => {
    const { dispatch, userTags, userTagAssignments } = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const service = load(scope, () => loadUserTags(scope))
    const name$ = ObservableValue('')
    const isCreating$ = ObservableValue(false)

    async function toggle(tags: UserTagsService, tag: UserTag): Promise<void> {
      const { listId, id: listEntryId } = peek(listEntry$)
      if (listEntryId === undefined || tag.id === undefined) return
      const tagging = { listId, listEntryId, tagId: tag.id }
      const isAssigned = tags.getTagsForListEntry({ listId, id: listEntryId }).some(({ id }) => id === tag.id)
      if (isAssigned) return void (await dispatch(userTagAssignments().remove(tagging)))
      await dispatch(userTagAssignments().assign(tagging))
      onTagAssigned(tag)
    }
    async function create(tags: UserTagsService): Promise<void> {
      const name = peek(name$).trim()
      if (!name || !tags.getSettings().multiple || peek(isCreating$)) return
      isCreating$.setValue(true)
      try {
        const tag = await dispatch(userTags().create({ name, colorHex: newTagColor() }))
        name$.setValue('')
        await toggle(tags, tag)
      } finally {
        isCreating$.setValue(false)
      }
    }

    function drawTags(tags: UserTagsService) {
      const assigned = new Set(tags.getTagsForListEntry(listEntry$.getValue()).map(({ id }) => id))
      return (
        <ListSection>
          {tags.getTags().map(tag => (
            <ListRow
              key={tag.uuid}
              left={<Icon name={assigned.has(tag.id) ? 'star-filled' : 'star'} color={tag.colorHex} />}
              title={tag.name}
              isSelected={assigned.has(tag.id)}
              aria-pressed={assigned.has(tag.id)}
              onPress={() => void toggle(tags, tag)}
            />
          ))}
          {tags.getSettings().multiple && (
            <Input
              value$={name$}
              icon="plus"
              isLoading={isCreating$.getValue()}
              placeholder={text('USER_TAGS.NEW')}
              label={text('USER_TAGS.NEW')}
              onEnter={() => void create(tags)}
            />
          )}
        </ListSection>
      )
    }
    const tagged = scope.service('TavrikUrlService').getHref({ name: 'userTags' })
    const openSettings = () => dialogs.createDialog('UserTagsSettingsDialog', {}, { mode: 'dropdown' })
    return () => (
      <>
        <DialogHeader title={text('USER_ADD_ONS.USER_TAGS.NAME')} />
        <DialogContent>
          <Loaded of={service}>{drawTags}</Loaded>
          <ListSection>
            <ListRow icon="star" title={text('USER_VIEW_DESCRIPTIONS.USER_TAGS')} href={tagged} opens="page" />
          </ListSection>
          {showAddonOptionsButton$.getValue() !== false && (
            <DialogToggle opens={openSettings}>
              <Button kind="quiet" icon="settings">
                {text('USER_TAGS.SETTINGS')}
              </Button>
            </DialogToggle>
          )}
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    UserTagsDialog: typeof UserTagsDialog
  }
}
