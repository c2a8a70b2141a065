/** Orders that people make by hand: how a move in one is taken back. */
import type { ActionName } from '#contract/define'
import { isInRow, type Move, undoOfMove } from '#shared/utils/row'
import type { ActionHandler, AnyAction, AppliedAction, Data } from '../interfaces'

/** One of a row, as moves and people name it. */
export interface RowItem {
  id?: unknown
  uuid?: string
  name?: string
}

/** `getRow`: all that stand there now, in their order. */
export const inRow = <Name extends ActionName>(
  action: Name,
  getRow: (data: Data, action: AppliedAction<Name>) => readonly RowItem[],
): Pick<ActionHandler<Name>, 'getUndoAction'> => ({
  getUndoAction(data, acted) {
    const row = getRow(data, acted)
    const move = acted.payload as Move
    return isInRow(row, move)
      ? ({ action, identifiers: acted.identifiers, payload: undoOfMove(row, move) } as unknown as AnyAction)
      : null
  },
})
