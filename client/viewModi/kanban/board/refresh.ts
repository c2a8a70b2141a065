/**
 * Decides when an open board asks anew for what it shows. Each thing to ask for includes those before it. `order`: whether
 * the board follows the new order of its categories, which is known once all changes are sent.
 */
const rank = { nothing: 0, count: 1, board: 2, order: 3 }
export type Due = keyof typeof rank

/** `due` is what comes next. At rest it waits for a connection, for changes to be sent, or for a card in use. */
export type Refresh =
  { at: 'resting' | 'counting' | 'loading'; due: Due } | { at: 'pausing'; due: Exclude<Due, 'nothing'> }

/** `doubt`: more is due, or what is due may be possible by now. `asked`: people wait for a load that begins. */
export type RefreshEvent = 'doubt' | 'asked' | 'paused' | 'answered' | 'failed'

export function stepRefresh(state: Refresh, event: RefreshEvent, added: Due, canAsk: (due: Due) => boolean): Refresh {
  const due = rank[added] > rank[state.due] ? added : state.due
  switch (event) {
    case 'asked':
      return { at: 'loading', due: due === 'order' && !canAsk(due) ? due : 'nothing' }
    case 'failed':
      return { at: 'resting', due }
    case 'answered':
      return due === 'nothing' ? { at: 'resting', due } : { at: 'pausing', due }
    case 'paused':
      if (!canAsk(due)) return { at: 'resting', due }
      return { at: due === 'count' ? 'counting' : 'loading', due: 'nothing' }
    case 'doubt':
      if (due === 'nothing') return state
      // A single change never loads everything at once: after a failure each of them would.
      if (state.at !== 'loading' && added !== 'count' && due !== 'count' && canAsk(due))
        return { at: 'loading', due: 'nothing' }
      return state.at === 'resting' ? { at: 'pausing', due } : { ...state, due }
  }
}
