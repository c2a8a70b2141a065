import { aboutGroups } from './groups'
import { aboutManyLists } from './many-lists'
import { aboutOneList } from './one-list'
import type { ReadCall } from './question'

/** All that either thread answers, by the name of the request. */
export const answers = { ...aboutOneList, ...aboutManyLists, ...aboutGroups } as Record<
  string,
  (question: ReadCall) => unknown
>
