/** The usual answers about lists and dashboards. They come with the areas: signing in asks for none of them. */
import { type Configuration, configure } from '../app-config'
import { answerForLists } from './lists'
import { answerWithWidgets, firstDashboardWidgets } from './widgets'

export const answersOfAreas: readonly Configuration[] = [
  configure(answerForLists),
  configure(answerWithWidgets),
  configure('base', config =>
    config.setInContext('defaultUserDashboardWidgets', [], (_, { view }) =>
      firstDashboardWidgets(typeof view.workspaceId === 'number'),
    ),
  ),
]
