import { text } from '#client/core'
import type { List, ListElement } from '#contract/lists'
import { getTaskData } from '#shared/tasks/tasks'

/** For a field that tells whether tasks are done: a label like "Invoiced" looks as if they were, but opens them again. */
export function explainDone(list: Pick<List, 'resourceType'>, element: ListElement): string | undefined {
  const done = getTaskData({ list, listElements: [element] })?.done
  return done && text('CONTROLS.CATEGORIES.ONLY_DONE_COUNTS', { done: done.name })
}
