/**
 * What the store does before its areas are there: enough to sign in, to register and to reset a password, so that those
 * screens open soon. Everything that is not named here waits for the areas.
 */
import '#contract/backgrounds'
import '#contract/store'
import { pick } from 'es-toolkit'
import type { Collaborators } from '../interfaces'
import backgroundCommands from '../loaders/backgrounds.commands'
import userLoaders from '../loaders/users.loaders'
import accountCommands from './account.commands'
import type { Offers } from './areas'
import connectionCommands from './connection.commands'
import queueCommands from './queue.commands'

export const makeEntrance = (collaborators: Collaborators): Offers => ({
  loaders: userLoaders(collaborators),
  commands: {
    ...pick(accountCommands(collaborators), [
      'login',
      'loginViaToken',
      'loginWithTokenExchangeCode',
      'register',
      'verifyEmail',
      'beginPasswordReset',
      'completePasswordReset',
    ]),
    ...pick(queueCommands(collaborators), ['isQueueEmpty']),
    ...backgroundCommands(collaborators),
    ...connectionCommands(collaborators),
  },
})
