/** `tavrikUserTagsControl`: the user's tags on one entry. With a single tag a press takes it off or puts it on. */
import './user-tags.css'
import { findServerId } from '#client/controls'
import { component, joinNames, type Observable, peek, tavrikIsOnMobile, text } from '#client/core'
import { Button, classes, DialogToggle, Icon } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { UserTag } from '#contract/tags'
import { openTags } from './open-tags'

interface UserTagsControlProps {
  entry$: Observable<ListEntry>
  /** Where there is room for them. */
  showTagNames?: boolean
}

/** In pixels, as wide as the names may be. */
const maxNamesWidth = 150
/**
 * A guess from the number of characters, without measuring: 8 pixels for each and 12 for each tag.
 * Tags named Home and Work give 8 * 8 + 12 * 2 = 88, which is below 150, so their names show. At
 * exactly 150 they don't.
 */
const estimateWidth = (tags: readonly Pick<UserTag, 'name'>[]): number =>
  8 * tags.reduce((length, { name }) => length + name.length, 0) + 12 * tags.length

export const UserTagsControl = component<UserTagsControlProps>(
  'tavrikUserTagsControl',
  ({ entry$, showTagNames$ }, scope) => {
    const tags$ = openTags(scope)
    const openDialog = () =>
      scope
        .service('TavrikUiDialogService')
        .createDialog('UserTagsDialog', { listEntry: peek(entry$) }, { mode: 'dropdown' })
    async function toggle(): Promise<void> {
      // Read once, before the wait: the tag then goes to the entry that was pressed, even if
      // `entry$` moves on meanwhile.
      const entry = peek(entry$)
      // Tags are assigned by the server's id. Without one the press changes nothing; with one it
      // takes the place of the entry's own, which may still be absent.
      const id = await findServerId(scope, entry)
      if (id !== undefined) await peek(tags$)?.toggleSingleModeTag({ ...entry, id })
    }
    return () => {
      // Undefined while the service loads, and it stays so where `openTags` doesn't load it or the
      // loading fails.
      const service = tags$.getValue()
      // The buttons beside it don't move under a finger.
      if (!service)
        return (
          <span class="tavrik-user-tags-control__coming ui-button" aria-hidden="true">
            <Icon name="star" />
          </span>
        )
      if (!service.isEnabled()) return null
      const assigned = service.getTagsForListEntry(entry$.getValue())
      const hasNames = Boolean(showTagNames$.getValue()) && !tavrikIsOnMobile && estimateWidth(assigned) < maxNamesWidth
      const content = assigned.length ? (
        assigned.map(({ uuid, name, colorHex }) => (
          <span key={uuid} class="tavrik-user-tags-control__tag">
            <Icon name="star-filled" color={colorHex} />
            {hasNames && <span dir="auto">{name}</span>}
          </span>
        ))
      ) : (
        <Icon name="star" />
      )
      // The label names the tags even where only their stars show. Without tags the joined names
      // are an empty string, so `||` goes on to the text for none.
      const look = {
        kind: 'quiet',
        class: classes('tavrik-user-tags-control', !assigned.length && 'tavrik-user-tags-control--no-tags-assigned'),
        label: joinNames(assigned.map(({ name }) => name)) || text('USER_TAGS.NONE'),
      } as const
      if (service.getSettings().multiple) {
        return (
          <DialogToggle opens={openDialog}>
            <Button {...look}>{content}</Button>
          </DialogToggle>
        )
      }
      // The button is itself the switch here, and `aria-pressed` tells which way it stands.
      return (
        <Button {...look} aria-pressed={assigned.length > 0} onPress={() => void toggle()}>
          {content}
        </Button>
      )
    }
  },
)
