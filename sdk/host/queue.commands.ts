import { defineCommands } from '../interfaces'

export default defineCommands(({ optimisticState, actionHandlers, localLists }) => ({
  revertAction: action => optimisticState.revertAction(action),
  retryAction: action => optimisticState.retryAction(action),
  dropAction: action => optimisticState.dropAction(action),
  letActionWait: action => optimisticState.letActionWait(action),
  getActionErrorDetails: action => optimisticState.getActionErrorDetails(action),
  isQueueEmpty: () => optimisticState.isQueueEmpty(),
  async prepareForChanges() {
    // A new entry takes values from the filter under which it is made.
    await Promise.all([actionHandlers.load(), localLists.loadAnswers()])
    return null
  },
  beginTransaction: options => optimisticState.beginTransaction(options),
  commitTransaction: transaction => optimisticState.commitTransaction(transaction),
  rollbackTransaction: transaction => optimisticState.rollbackTransaction(transaction),
}))
