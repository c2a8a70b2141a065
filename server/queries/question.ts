/** A request that reads whole lists, as plain data: so either thread can answer it, with the same code. */
import type { AnswerOf, RequestName } from '#contract/define'
import type { RouteCall } from '../routes'

export interface ReadCall<Name extends RequestName = RequestName>
  extends Pick<RouteCall<Name>, 'database' | 'caller' | 'user' | 'path' | 'query' | 'body'> {
  /** As the request names it, unchecked. */
  appType: string
}

/** They write nothing, and know only what the database says. */
export type ReadHandlers = {
  [Name in RequestName]?: (question: ReadCall<Name>) => AnswerOf<Name> | Promise<AnswerOf<Name>>
}
