/** What the person follows, as the server has it. Whoever asks keeps the answers themselves. */
import type { AllId, AnswerOf, AskArguments, RequestName } from '#contract/define'

/**
 * The one service needed here, so a test can pass a small object instead. The request name decides
 * which arguments and answer are allowed.
 */
export interface RequestSender {
  HttpService: { ask<Name extends RequestName>(request: Name, ...given: AskArguments<Name>): Promise<AnswerOf<Name>> }
}

/**
 * The addresses of filters and entries build on this one and so need `listAllId` too. List 3 and
 * entry 5 give `users/me/subscriptions/lists/3/entries/5`.
 */
const ofList = 'users/me/subscriptions/lists/:listAllId'
const ofFilter = `${ofList}/filter/:filterAllId`
const ofEntry = `${ofList}/entries/:entryAllId`

export function makeSubscriptionModelService({ HttpService: http }: RequestSender) {
  const ofLists = {
    getListSubscriptionForMe: (listAllId: AllId) => http.ask(`GET ${ofList}`, { listAllId }),
    // The empty object is the body. Without it the ids would be taken for the body and the address
    // would lack them.
    createListSubscriptionForMe: (listAllId: AllId) => http.ask(`POST ${ofList}`, {}, { listAllId }),
    deleteListSubscriptionForMe: (listAllId: AllId) => http.ask(`DELETE ${ofList}`, { listAllId }),
    getFilterSubscriptionForMe: (listAllId: AllId, filterAllId: AllId) =>
      http.ask(`GET ${ofFilter}`, { listAllId, filterAllId }),
    createFilterSubscriptionForMe: (listAllId: AllId, filterAllId: AllId) =>
      http.ask(`POST ${ofFilter}`, {}, { listAllId, filterAllId }),
    deleteFilterSubscriptionForMe: (listAllId: AllId, filterAllId: AllId) =>
      http.ask(`DELETE ${ofFilter}`, { listAllId, filterAllId }),
    getEntrySubscriptionForMe: (listAllId: AllId, entryAllId: AllId) =>
      http.ask(`GET ${ofEntry}`, { listAllId, entryAllId }),
    createEntrySubscriptionForMe: (listAllId: AllId, entryAllId: AllId) =>
      http.ask(`POST ${ofEntry}`, {}, { listAllId, entryAllId }),
    deleteEntrySubscriptionForMe: (listAllId: AllId, entryAllId: AllId) =>
      http.ask(`DELETE ${ofEntry}`, { listAllId, entryAllId }),
  }
  // Wraps the functions above in one check, so a function added there gets it as well, and its
  // name appears in the error.
  const needingList = Object.entries(ofLists).map(([name, ask]) => [
    name,
    (listAllId: AllId, otherAllId: AllId) => {
      // Refuses 0, null, undefined and an empty id by throwing at once, before a request is made.
      // Callers who only handle a rejected promise won't catch it. Functions that need just the
      // list ignore the second argument.
      if (listAllId) return ask(listAllId, otherAllId)
      console.error('expected listAllId, got', listAllId)
      throw new Error(`SubscriptionModelService::${name} Error: listAllId is required`)
    },
  ])
  // The question about all subscriptions needs no list and stays outside the check.
  // `Object.fromEntries` loses the single signatures, so the cast restores them.
  return {
    getSubscriptionsForMe: () => http.ask('GET users/me/subscriptions'),
    ...(Object.fromEntries(needingList) as typeof ofLists),
  }
}

declare module '#client/core' {
  interface Services {
    SubscriptionModelService: ReturnType<typeof makeSubscriptionModelService>
  }
  interface ApplicationEvents {
    'socket::push::subscriptions': [{ action: 'create' | 'delete'; data: AnswerOf<'GET users/me/subscriptions'> }]
  }
}
