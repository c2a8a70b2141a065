import { clamp } from 'es-toolkit'
import { ignoreCancel, ObservableValue, peek, text } from '#client/core'
import {
  DialogContent,
  DialogHeader,
  defineDialog,
  ListRow,
  ListSection,
  type MenuItems,
  MenuToggle,
  selectDialog,
} from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { BoardAxis } from './board/board'
import type { Track } from './board/combinations'
import type { Kanban } from './kanban-controller'

/** Moves one entry to another column, section or place without a drag. */
export const KanbanChangePositionDialog = defineDialog<{ kanban: Kanban; listEntry: ListEntry }>(
  'KanbanChangePositionDialog',
  { size: 'small' },
  (props, scope, $dialog) => {
    const kanban = peek(props.kanban$)
    const entry = peek(props.listEntry$)
    const { board, names } = kanban
    const dialogs = scope.service('TavrikUiDialogService')
    const own = board.findCell(entry.uuid)
    const placeOfEntry = () => (own ? peek(own.entries$).placeOf(entry.uuid) + 1 : 0)
    const began = own ?? board.cellAt(kanban.tracksOf('x')[0] as Track, kanban.tracksOf('y')[0] as Track)
    const cell$ = ObservableValue(began)
    const position$ = ObservableValue(Math.max(1, placeOfEntry()))
    /** One more where the entry is still to come. */
    const count = () => cell$.getValue().total$.getValue() + Number(cell$.getValue() !== own)

    function choose(axis: BoardAxis, track: Track): void {
      const { column, section } = peek(cell$)
      const cell = axis === 'x' ? board.cellAt(track, section) : board.cellAt(column, track)
      cell$.setValue(cell)
      position$.setValue(cell === own ? Math.max(1, placeOfEntry()) : 1)
    }
    const hasChanged = () => cell$.getValue() !== own || position$.getValue() !== placeOfEntry()

    $dialog.onSubmit(async resolve => {
      if (!hasChanged()) return resolve(null)
      const cell = peek(cell$)
      const target = clamp(peek(position$), 1, Math.max(1, count())) - 1
      // The entry itself leaves its place above the target.
      const anchorIndex = target - 1 + Number(cell === own && target + 1 > placeOfEntry())
      const [anchor] = anchorIndex < 0 ? [] : await cell.loadBetween(anchorIndex, anchorIndex)
      await kanban.moveEntry(entry, cell, anchor?.uuid ?? null)
      resolve(null)
      return undefined
    })

    const items = (axis: BoardAxis) => (): MenuItems =>
      kanban.tracksOf(axis).map(track => ({
        title: names.nameOf(kanban.elementOf(axis), track),
        isSelected: track.key === (axis === 'x' ? cell$.getValue().column : cell$.getValue().section).key,
        onPress: () => choose(axis, track),
      }))
    async function choosePosition(event: MouseEvent): Promise<void> {
      const options = Array.from(
        { length: peek(cell$).total$.getValue() + Number(peek(cell$) !== own) },
        (_, index) => ({
          id: index + 1,
          name: String(index + 1),
        }),
      )
      const title = text('KANBAN_VIEW.CHANGE_POSITION_CONTROL.POSITION')
      const given = {
        options,
        key: 'id',
        displayKey: 'name',
        title,
        initialOption: options[peek(position$) - 1],
      } as const
      const toggleElement = event.currentTarget as Element
      const how = { mode: 'dropdown', toggleElement, containerKey: $dialog.containerKey } as const
      const chosen = await selectDialog(dialogs, given, how).open().catch(ignoreCancel)
      if (chosen) position$.setValue(chosen.id)
    }
    const renderChoice = (axis: BoardAxis) => {
      const element = kanban.elementOf(axis)
      const track = axis === 'x' ? cell$.getValue().column : cell$.getValue().section
      return (
        <MenuToggle items={items(axis)} heading={element.name}>
          <ListRow tag="button" opens="dropdown" title={element.name} right={names.nameOf(element, track)} />
        </MenuToggle>
      )
    }
    return () => (
      <>
        <DialogHeader
          title={text('KANBAN_VIEW.CHANGE_POSITION_CONTROL.CHANGE_POSITION')}
          submit={hasChanged() ? text('KANBAN_VIEW.CHANGE_POSITION_CONTROL.MOVE') : undefined}
        />
        <DialogContent>
          <ListSection>
            {renderChoice('x')}
            {kanban.hasSections && renderChoice('y')}
            <ListRow
              opens="dropdown"
              title={text('KANBAN_VIEW.CHANGE_POSITION_CONTROL.POSITION')}
              right={`${position$.getValue()} / ${Math.max(1, count())}`}
              onPress={event => void choosePosition(event)}
            />
          </ListSection>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    KanbanChangePositionDialog: typeof KanbanChangePositionDialog
  }
}
