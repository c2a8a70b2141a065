/*
 * Draws the checklists of an entry with their progress and items and, unless it is read-only, the
 * controls to change them. No handler alters a checklist itself: each builds a plan, a function
 * from the present checklists to the new ones, and `change` passes it to `changeChecklists`. Items
 * have no id, so a plan names its item by checklist, index and text as they were drawn. The lists
 * shown come from `listEntry$`, apart from an empty one that may be offered before any is stored.
 */
import './checklists.css'
import { AddLine } from '#client/controls'
import { component, directive, type Observable, peek, text } from '#client/core'
import {
  Button,
  Checkbox,
  classes,
  DialogToggle,
  DragHandle,
  dragSet,
  Progress,
  RemoveButton,
  Sortable,
} from '#client/ui'
import type { Checklist, ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { changeChecklists, newChecklist } from './changes'
import { ItemText } from './item-text'
import {
  addChecklist,
  addItems,
  type ChecklistItem,
  getProgress,
  modifyChecklist,
  moveItem,
  removeChecklist,
  removeItem,
  renameItem,
  type SeenItem,
  tickItem,
} from './plan'

interface ChecklistsProps {
  list$: Observable<List>
  listEntry$: Observable<ListEntry>
  isReadOnly$: Observable<boolean>
  /** Shows an empty one where the entry has none yet: it is made with its first item. */
  offersFirst?: boolean
}

interface ShownItem extends ChecklistItem {
  /** Its place, counted with those that are hidden. */
  index: number
}

export const EntryDetailsDialogChecklists = component<ChecklistsProps>(
  'tavrikEntryDetailsDialogChecklists',
  ({ list$, listEntry$, isReadOnly$, offersFirst$ }, scope) => {
    const dialogs = scope.service('TavrikUiDialogService')
    // The entry is read when the user acts, not when the component is set up, so a handler drawn
    // earlier still starts from the latest entry.
    const change = (plan: Parameters<typeof changeChecklists>[2]) => changeChecklists(scope, peek(listEntry$), plan)
    // Made once for the life of the component. Its uuid must stay the same between draws, since
    // `add` recognises the offered list by it, and the drawing leaves out the options for this
    // very object.
    const first = newChecklist()
    // With no stored list and `offersFirst$` true this gives `[first]`; as soon as one is stored,
    // only the stored ones are shown.
    const checklists$ = scope.ComputedObservableValue((): readonly Checklist[] => {
      const checklists = listEntry$.getValue().checklists ?? []
      return !checklists.length && offersFirst$.getValue() ? [first] : checklists
    })
    /** The one that is offered is not stored before it holds something. */
    const add = (uuid: string, texts: readonly string[]) =>
      void change(checklists =>
        addItems(
          uuid,
          texts,
        )(
          uuid === first.uuid && !checklists.some(each => each.uuid === uuid)
            ? addChecklist(first)(checklists)
            : checklists,
        ),
      )

    const set = dragSet<ShownItem, Checklist>(scope, {
      // Two items may read alike, so the text alone would not do as a key: "Milk" at places 0 and
      // 2 becomes "0 Milk" and "2 Milk".
      keyOf: ({ index, text }) => `${index} ${text}`,
      axis: 'y',
      // `before` is the item that will stand above the dropped one, and `moveItem` inserts right
      // behind it; undefined means the top. Its index, like that of the moved item, counts the
      // hidden items too, as `moveItem` works on the full lists.
      onDrop({ item, before, from, to }) {
        const seen = { checklistUuid: from.uuid, index: item.index, text: item.text }
        return change(moveItem(seen, to.uuid, before))
      },
    })
    // Returns a function, so list and entry are read when the menu opens. The checklist is the one
    // that was drawn.
    const options = (checklist: Checklist) => () =>
      dialogs.createDialog(
        'ChecklistOptionsDialog',
        {
          checklist,
          list: peek(list$),
          listEntry: peek(listEntry$),
          // `modify` is applied to the checklist that has this uuid when the plan runs, so items
          // added while the menu was open are kept.
          updateChecklist: modify => change(modifyChecklist(checklist.uuid, modify)),
          deleteChecklist: () => change(removeChecklist(checklist.uuid)),
        },
        { mode: 'dropdown' },
      )
    // Asks before several pasted lines become items. The result tells `AddLine` whether they were
    // taken; after a no, nothing is stored.
    async function paste(uuid: string, lines: readonly string[]): Promise<boolean> {
      const isWanted = await scope.service('TavrikConfirmService').confirmAsBoolean({
        title: text('DETAILS_VIEW.CHECKLIST.PASTED_MULTIPLE_LINES.TITLE', { count: lines.length }),
        text: text('DETAILS_VIEW.CHECKLIST.PASTED_MULTIPLE_LINES.TEXT'),
        okButtonText: text('DETAILS_VIEW.CHECKLIST.PASTED_MULTIPLE_LINES.CREATE_ENTRIES_BUTTON', {
          count: lines.length,
        }),
        okButtonClass: 'tavrik-button--primary',
        cancelButtonText: text('DETAILS_VIEW.CHECKLIST.PASTED_MULTIPLE_LINES.CONTINUE_EDITING_BUTTON'),
      })
      if (isWanted) add(uuid, lines)
      return isWanted
    }

    // Preventing the default of `mousedown` stops the browser from moving the focus, while the
    // click itself still arrives.
    const keepsFocus = directive((element: HTMLElement) =>
      scope.listen(element, 'mousedown', press => press.preventDefault()),
    )
    const drawItem = (checklist: Checklist) => (item: ShownItem) => {
      // Fixed at drawing time, as the plan must know what the user saw. Should the item have moved
      // since, it is looked up by its text.
      const seen: SeenItem = { checklistUuid: checklist.uuid, index: item.index, text: item.text }
      const isReadOnly = isReadOnly$.getValue()
      return (
        <div class="tavrik-checklist__item">
          <Checkbox
            label={item.text}
            value={item.checked}
            isReadOnly={isReadOnly}
            onChange={isChecked => change(tickItem(seen, isChecked))}
          />
          <ItemText
            text={item.text}
            isDone={item.checked}
            isReadOnly={isReadOnly}
            onRename={next => void change(renameItem(seen, next))}
          />
          {!isReadOnly && (
            // The text keeps the focus while they are pressed: without it a finger has no tools.
            <span class="tavrik-checklist__tools" ref={keepsFocus}>
              <DragHandle name={item.text} />
              <RemoveButton
                name={item.text}
                label={text('CHECKLIST.REMOVE')}
                onPress={() => change(removeItem(seen))}
              />
            </span>
          )}
        </div>
      )
    }
    return () =>
      checklists$.getValue().map(checklist => {
        // Counts hidden items as well: one ticked of three gives 33, whether or not the ticked one
        // is shown.
        const progress = getProgress([checklist])
        // The index must be given before the ticked items are filtered out below. Of "a* b" with
        // ticked ones hidden only b is drawn, yet its index stays 1; numbered afterwards it would
        // be 0 and point at a.
        const items = (checklist.items ?? []).map((item, index) => ({ ...item, index }))
        const isReadOnly = isReadOnly$.getValue()
        return (
          <section key={checklist.uuid} tavrik-entry-details-checklist={checklist.uuid}>
            <h2 class="ui-subheading">
              <span dir="auto">{checklist.name}</span>
              {items.length > 0 && (
                <>
                  <span class="ui-count">{progress}%</span>
                  <Progress value={progress / 100} label={checklist.name} />
                </>
              )}
              {!isReadOnly && checklist !== first && (
                <DialogToggle opens={options(checklist)}>
                  <Button
                    kind="quiet"
                    size="s"
                    icon="dots"
                    class={classes('ui-push')}
                    label={text('CHECKLIST.OPTIONS')}
                  />
                </DialogToggle>
              )}
            </h2>
            <Sortable
              set={set}
              of={checklist}
              label={checklist.name}
              isDisabled={isReadOnly}
              items={items.filter(({ checked }) => !(checked && checklist.shouldCheckedItemsBeHidden))}
            >
              {drawItem(checklist)}
            </Sortable>
            {!isReadOnly && (
              <AddLine
                class="tavrik-entry-details-checklist-new-item"
                placeholder={text('CHECKLIST.NEW_ITEM')}
                onAdd={typed => add(checklist.uuid, [typed])}
                takesLines
                onPasteLines={lines => paste(checklist.uuid, lines)}
              />
            )}
          </section>
        )
      })
  },
)
