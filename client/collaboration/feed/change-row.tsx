/*
 * Draws a change as a row of the feed: an icon, a sentence, the time and a menu. The formatter
 * splits the activity into pieces, and draw says how a user, an entry or a list among them
 * appears. Where findTextChange finds something, the values leave the sentence and TextChange
 * shows them below it. A press on the row opens ActivityDetailsDialog with the row's own
 * activity$, and the details item of the menu uses the same function.
 */
import { component, directive, ignoreCancel, peek, stateLink, text } from '#client/core'
import { Button, classes, DialogToggle, Icon, type IconName, MenuDialog, tip } from '#client/ui'
import type { Activity } from '#contract/activities'
import { activityTypes } from '#shared/constants/data-model/activities'
import { Sentence, strong } from '../activities/sentence'
import { findTextChange, TextChange } from '../activities/text-change'
import { makeActivityActions } from './activity-actions'
import type { FeedRowProps } from './feed-row'

const { TYPE } = activityTypes

/**
 * Types without an icon here fall through to the last choice in iconOf.
 */
const icons: { readonly [Type in number]?: IconName } = {
  [TYPE.CREATED_AT]: 'plus',
  [TYPE.IMPORTED_AT]: 'plus',
  [TYPE.COPIED_AT]: 'copy',
  [TYPE.UPDATED_AT]: 'pencil',
  [TYPE.BULK_COUNT]: 'pencil',
  [TYPE.DEPRECATED_AT]: 'archive',
  [TYPE.DELETED_AT]: 'trash',
  [TYPE.DELETED_ENTRIES]: 'archive',
  [TYPE.RESTORED_AT]: 'archive-restore',
  [TYPE.CHECKED_CHECKLIST_ITEM]: 'checkbox',
  [TYPE.UNCHECKED_CHECKLIST_ITEM]: 'square',
  [TYPE.MEETING]: 'video',
}
/**
 * Keyed by the name of the changed field. iconOf consults it for updates and bulk changes alone.
 */
const valueIcons: Readonly<Record<string, IconName>> = {
  files: 'paperclip',
  persons: 'user',
  categories: 'tag',
  date: 'calendar',
  checked: 'checkbox',
  references: 'link',
  areRestored: 'archive-restore',
}
/**
 * Goes from the special to the general: automation, changed field, type, range of types. An update
 * whose first changed key is `date` gets 'calendar'; with a key that valueIcons lacks it gets
 * 'pencil'.
 */
function iconOf({ type, changedData, originProvider, userId }: Activity): IconName {
  // An automation's activity that carries a userId goes on to the ordinary icons.
  if (originProvider === 'automation' && !userId) return 'bolt'
  // The first key decides, so a change of several fields shows the icon of one. Without
  // changedData there is no key and the type decides.
  const key = type === TYPE.UPDATED_AT || type === TYPE.BULK_COUNT ? Object.keys(changedData ?? {})[0] : undefined
  // icons comes before the range, so a type from 29 to 40 with an icon of its own keeps it.
  return (key && valueIcons[key]) || icons[type] || (type >= 29 && type <= 40 ? 'checklist' : 'users')
}

/** A change, in one small sentence. A press on it tells all of it. */
export const ChangeRow = component<FeedRowProps>('tavrikActivity', (props, scope) => {
  const { activity$, modus$, hidesTime$, isNew$, canReply$, onReply, dialogContainerKey$ } = props
  const format = scope.service('FormatService')
  const dialogs = scope.service('TavrikUiDialogService')
  const open = () => {
    const input = { activity$, hideActivityTimestamps$: hidesTime$, modus: peek(modus$) }
    // Read at the press and not when the row is made, so the dialog goes to the container that is
    // current then.
    const containerKey = peek(dialogContainerKey$)
    const dialog = dialogs.createDialog('ActivityDetailsDialog', input, containerKey ? { containerKey } : {})
    void dialog.open().catch(ignoreCancel)
  }
  const actions = makeActivityActions(scope, activity$, {
    modus: peek(modus$),
    reply: peek(canReply$) ? onReply : undefined,
    open,
  })
  // Hands over the function and not its result, so the items need not be fixed before the menu is
  // wanted.
  const makeMenu = () => dialogs.createDialog(MenuDialog, { items: actions.items })
  // By keys the menu leads there.
  const opens = directive((row: HTMLElement) =>
    scope.listen<MouseEvent>(row, 'click', ({ target }) => {
      // Links and buttons in the row do their own work, and closest finds them from an icon inside
      // as well. Selecting text with the mouse can also end in a click, which must not open the
      // dialog.
      if (!(target as Element).closest('a, button') && !getSelection()?.toString()) open()
    }),
  )

  /** Of some lists the reader knows no more than that they are there. */
  const linkTo = (listShortId: string | null | undefined) => (name: string) =>
    listShortId ? (
      <a {...stateLink(scope, scope.service('TavrikUrlService').getListState({ listShortId }))}>{name}</a>
    ) : (
      name
    )

  return () => {
    const activity = activity$.getValue()
    const change = findTextChange(activity)
    const pieces = scope.service('TavrikSharedActivityFormatter').tellActivity(activity, {
      modus: modus$.getValue(),
      withoutValues: change !== undefined,
    })
    const { listShortId, listEntryShortId } = activity
    // Not every change has these two. Without a shortId linkTo gives back the bare name.
    const { listFrom, listTo } = (activity.changedData ?? {}) as Partial<
      Record<'listFrom' | 'listTo', { shortId?: string }>
    >
    const draw = {
      user: strong,
      to: strong,
      entry: (name: string) => {
        if (!listShortId || !listEntryShortId) return strong(name)
        const target = scope
          .service('TavrikUrlService')
          .getEntryState({ listShortId, entryAllId: listEntryShortId, relativeToCurrentState: true })
        // An archived entry keeps its link and is just marked by a class.
        return (
          <a
            {...stateLink(scope, target)}
            class={activity.listEntryDeprecated_at ? 'tavrik-feed__archived' : undefined}
          >
            {name}
          </a>
        )
      },
      list: linkTo(listShortId),
      listFrom: linkTo(listFrom?.shortId),
      listTo: linkTo(listTo?.shortId),
    }
    return (
      <li
        class={classes('tavrik-feed__change', isNew$.getValue() && 'tavrik-feed__row--new')}
        data-activity={activity.uuid}
        ref={opens}
      >
        <Icon name={iconOf(activity)} />
        <div class="tavrik-feed__sentence">
          <p>
            <Sentence pieces={pieces} draw={draw} />
            {change && ':'}
          </p>
          {change && <TextChange {...change} />}
        </div>
        {!hidesTime$.getValue() && (
          <time dateTime={activity.created_at ?? ''} {...tip(format.dateLocale(activity.created_at))}>
            {format.timeLocale(activity.created_at)}
          </time>
        )}
        <DialogToggle opens={makeMenu}>
          <Button class="tavrik-feed__more" kind="quiet" size="s" icon="dots" label={text('ACTIVITIES.MORE')} />
        </DialogToggle>
      </li>
    )
  }
})
