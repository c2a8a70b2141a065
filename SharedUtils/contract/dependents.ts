/** What rests on lists that are to be archived, deleted or copied: people are told before. */
import { commands, requests, type } from '#contract/define'
import { ids } from '#contract/values'

/** Names, as far as whoever asks sees what they stand for: "Orders / Margin". */
export interface Dependents {
  /** Worked out from them in other lists. */
  totals: string[]
  /** Worked out in them, from what whoever asks may not read. */
  unreadable: string[]
  /** Work in them. */
  automations: string[]
}

const ofLists = { listIds: { ...ids, max: 1000 } } as const

export const dependentRequests = requests({
  'POST multiple-lists/dependents': { body: ofLists, answer: type<Dependents>() },
})
export const dependentCommands = commands({
  findDependents: { params: ofLists, result: dependentRequests['POST multiple-lists/dependents'].answer },
})

declare module '#contract/define' {
  interface Requests extends DependentRequests {}
  interface Commands extends DependentCommands {}
}
type DependentRequests = typeof dependentRequests
type DependentCommands = typeof dependentCommands
