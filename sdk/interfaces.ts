/**
 * How the parts of the store call each other. A `make…` function builds each part and takes the others out of
 * `Collaborators`; it may use them only once it runs, so that the order in which parts are built does not matter.
 *
 * Always true: nobody changes a record in place. What people see is the confirmed data with the queued actions on top;
 * every write of either is a `DataStep`, and what steps wrote is all that storage, events and kept results need to know.
 */
import type {
  ActionName,
  ActionObject,
  AnswerOf,
  AskArguments,
  CommandName,
  CommandParamsOf,
  CommandResultOf,
  IdentifiersFor,
  IdentifiersOf,
  LoadedOf,
  LoadedResource,
  LoaderName,
  LoadIdentifiersOf,
  LoadParamsOf,
  PayloadOf,
  RequestName,
  ResourceName,
  Resources,
  ResultOf,
} from '#contract/define'
import type { ListEntry, ReplacedInEntry } from '#contract/entries'
import type { CategorySortOrder, List, ListElement, ReplacedName, Workspace } from '#contract/lists'
import type { ToClient, ToServer } from '#contract/socket'
import type {
  ActionErrorDetails,
  ChangedEntry,
  ChangedRecords,
  DispatchedAction,
  QueuedAction,
  StoreEvent,
  WorkerErrorType,
} from '#contract/store'
import type { CopyOptions } from '#contract/synchronization'
import type { User } from '#contract/users'
import type { ErrorRecord, TavrikError } from '#shared/errors/errors'

export type Stop = () => void

// ---- Data

/** A state of the data that never changes: whoever holds it can go on reading. */
export interface Data {
  /** The record, or a whole collection: `get('LIST_ENTRY', { listId, uuid })`, `get('LIST_ENTRIES', { listId })`. */
  get<Name extends ResourceName>(resource: Name, identifiers: IdentifiersFor<Name>): Resources[Name] | undefined
}

/** From which further states can be made. */
export interface DataState extends Data {
  /** All that `write` does, or nothing when it throws. */
  change(write: (step: DataStep) => void): { state: DataState; changes: RecordChange[] }
}

/** One change being made. Reads see what it has written so far; null takes a record away. */
export interface DataStep extends Data {
  set<Name extends ResourceName>(resource: Name, identifiers: IdentifiersFor<Name>, value: Resources[Name] | null): void
}

/** What a step did to one record. A collection that was replaced as a whole stands here as that collection. */
export interface RecordChange<Name extends ResourceName = ResourceName> {
  resource: Name
  identifiers: IdentifiersFor<Name>
  before: Resources[Name] | undefined
  after: Resources[Name] | undefined
}

export interface ChangeOrigin {
  /** Who did it, where that is known. */
  user?: User
  /** Read from this device for the first time: it is new to memory, but to nobody else. */
  isFromDevice?: boolean
}
export type ChangeListener = (changes: readonly RecordChange[], origin: ChangeOrigin) => void

/** The confirmed data, and its copy on this device. Lists are read from there when they are first needed. */
export interface InMemoryDb {
  initialLoad: Promise<void>
  getData(): DataState
  /**
   * Writes in memory at once, all of it or nothing; settles when the copy on the device has it too. What the device can't
   * keep is taken back, unless it `staysInMemory`: then the next synchronisation has to bring it to the device.
   */
  update(
    write: (step: DataStep) => void,
    options?: { forcePersist?: boolean; user?: User | undefined; staysInMemory?: boolean },
  ): Promise<void>
  /** Told after every update, with all that it wrote. */
  onChange(listener: ChangeListener): Stop
  /** `user`: who stays signed in is still this one. */
  clear(options?: { stayLoggedIn?: boolean; user?: User }): Promise<void>
  isListAvailableOffline(list: { listId: number }): boolean
  isWorkspaceAvailableOffline(workspace: { workspaceId: number }): boolean
  ensureListStateIsLoaded(list: { listId: number }): Promise<void>
  ensureWorkspaceStateIsLoaded(workspace: { workspaceId: number }): Promise<void>
  ensureStatesAreLoaded(states: { listIds?: readonly number[]; workspaceIds?: readonly number[] }): Promise<void>
  ensureOrganizationStateIsLoaded(organization: { organizationId: number }): Promise<void>
  getSizeOfStorageInBytes(): Promise<number>
}

/** The queue on disk, in a database of its own: one record an action, under a running number. */
export interface QueueStorage {
  /** From now on this store is the one that writes. Reads what the one before has left, in the order of the numbers. */
  load(): Promise<{ actions: StoredAction[]; states: StoredState[]; changes: StoredChange[] }>
  /** All of these in one transaction. Names what is to go by its number. */
  write(writes: QueueWrites): Promise<void>
}
export interface QueueWrites {
  actions?: readonly (StoredAction | number)[]
  states?: readonly (StoredState | number)[]
  changes?: readonly (StoredChange | number)[]
}
interface Numbered {
  number: number
  /** The queue belongs to one person on one server; empty for guests. */
  owner: string
}
export interface StoredAction extends Numbered {
  action: QueuedAction
  /** What can't be sent again without being typed again. */
  secretFields?: readonly string[]
}
/** What became of an action since it was stored. By itself, since that one may hold a film. */
export interface StoredState {
  number: number
  state: Partial<QueuedAction>
}
/** One of the last changes, sent or not, as undo needs it. */
export interface StoredChange extends Numbered {
  uuid: string
  transactionId?: string
  /** The others of its transaction don't need it, nor does one of its undos need another. */
  isDivisible?: boolean
  /** Take the change back once the server has it. Without any, nothing does. */
  undos: readonly (AnyAction & { uuid: string })[]
  /**
   * It was taken back before it was sent, or refused for good. With it went these; redoing it dispatches them again.
   */
  dropped?: readonly QueuedAction[]
}

// ---- Transport

/** Asks the server. Rejects with `TavrikError` when it refuses, with `OfflineError` when it does not answer. */
export type Ask = <Name extends RequestName>(request: Name, ...asked: AskArguments<Name>) => Promise<AnswerOf<Name>>

/** An answer that is here, or on its way, already. */
export type TakePrefetched = (request: string, asked: readonly unknown[]) => Promise<unknown> | undefined

export interface TavrikFetch extends Ask {
  /**
   * Asks on behalf of one action, anew for each attempt. The server knows a repeat by the action's uuid and by what is
   * asked.
   * `isQuiet`: the change is not pushed back to this store.
   */
  forAction(action: Pick<QueuedAction, 'uuid' | 'captcha'>, options?: { isQuiet?: boolean }): Ask
  /** From now on `take` is asked first. Where what it has fails, the server is asked. */
  usePrefetched(take: TakePrefetched): void
  /** For what holds bytes. */
  inMessagePack: Ask
  /** Asks under a token that is not stored: nothing else may go out under it before it is known whose it is. */
  withToken(token: string): Ask
  /**
   * `renew` gets another token for the same person, and stores it. What is refused under the old one meanwhile is asked
   * again.
   */
  renewToken(renew: (ask: Ask) => Promise<void>): Promise<void>
  /**
   * Runs a command. The writes that it sends before it first waits bear this uuid, so that the server does nothing twice
   * when a page repeats the command to the next store.
   */
  runCommand<T>(uuid: string | undefined, run: () => T): T
  /** For what the server words itself. Until it is told, the browser names its own. */
  setLanguage(language: string): void
  /** The server's time, as far as its answers tell. A lower bound for what changed since is two seconds earlier. */
  serverTime(): Date
  /** Until when it may have told what others did: the time of its last answer, by its own clock. */
  lastAnswerTime(): Date | undefined
}

/** Whether the server answered the last check, and how: 408 when it took too long, -1 when it did not at all. */
export interface ConnectionState {
  onLine: boolean
  status: number
}
export interface ConnectionChecker {
  isOnline(): boolean
  getConnection(): ConnectionState
  /** Told after every check, whatever it found. */
  onConnectionChanged(listener: (state: ConnectionState) => void): Stop
  /** Settles when it is known. */
  checkConnection(): Promise<void>
  /** The server has just said something else: it can be reached, also where the answer to a check is late. */
  noteAnswer(): void
}

type SocketMessage = Extract<ToClient, { messagetype: 'sync' | 'push' | 'broadcast' }>
/** What the socket tells the store, with its detail. What the server said has its kind and subject in the name. */
export type SocketEvents = {
  [Message in SocketMessage as `socket::${Message['messagetype']}::${Message['modelName']}`]: Message
} & {
  online: undefined
  /**
   * The server has confirmed for whom, or in which rooms, this store listens. What changed until now may have been told
   * to nobody.
   */
  joined: undefined
  offline: undefined
  /** It was open once, and has been closed for 30 seconds. */
  disconnected: undefined
  /** After `disconnected` only. */
  reconnected: undefined
  error: { workerErrorType: WorkerErrorType; data: unknown }
}
export type SocketEventName = keyof SocketEvents
export type SocketHandlers = { [Name in SocketEventName]?: (detail: SocketEvents[Name]) => void }
/** What follows from these events. Files `<area>.sockets.ts`, in any folder of the store. */
export const defineSocketHandlers = (make: (collaborators: Collaborators) => SocketHandlers) => make

export interface SocketService {
  on<Name extends SocketEventName>(name: Name, listener: (detail: SocketEvents[Name]) => void): Stop
  isOnline(): boolean
  /** Leaves at once, or when the connection is there: then with the token of whoever is signed in by that time. */
  write(message: ToServer): void
  joinRoomsForMe(): void
  requestRoom(base: string, id: number | string, postfix?: string): void
  releaseRoom(base: string, id: number | string, postfix?: string): void
  /** By which name the server knows this connection; nothing while there is none. */
  getSparkId(): Promise<string | undefined>
  startup(): void
  reconnect(): void
  /** Also forgets what waited to be sent. */
  close(): void
}

// ---- Actions

/** What people see: the confirmed data with every queued action on top. */
export interface OptimisticState {
  initialLoad: Promise<void>
  getData(): Data
  /** Told after every change of what people see, with before and after. Kept results and events follow it. */
  onChange(listener: ChangeListener): Stop
  /** `owner`: whose change it is, where that is known. That of somebody who has left meanwhile waits for their return. */
  dispatch(action: DispatchedAction, owner?: string): Promise<unknown>
  onQueueChange(listener: (change: { set?: readonly QueuedAction[]; removed?: readonly string[] }) => void): Stop
  getQueue(): readonly QueuedAction[]
  isQueueEmpty(): boolean
  isActionQueuedFor(record: { resource: ResourceName; identifiers: object }): boolean
  /** `secrets`: those of its fields that were kept nowhere. */
  retryAction(action: { uuid: string; secrets?: object }): Promise<null>
  /** Gives another payload to an action of which the server has not heard. False: it is too late for that. */
  amendAction(action: { uuid: string; payload: object }): Promise<boolean>
  dropAction(action: { uuid: string }): Promise<null>
  letActionWait(action: { uuid: string }): Promise<null>
  /**
   * `wasDropped`: the caller has taken it back before it was sent, and wants it again. Tells a repeat from the
   * opposite.
   */
  revertAction(action: {
    uuid: string
    wasDropped?: boolean
  }): Promise<{ removeFromSourceStack: string[]; addToTargetStack: string[] }>
  /** `isDivisible`: its actions don't need each other. */
  beginTransaction(options?: { isDivisible?: boolean | undefined; transactionId?: string | undefined }): {
    transactionId: string
  }
  commitTransaction(transaction: { transactionId: string; waitForServerResponse?: boolean }): Promise<null>
  rollbackTransaction(transaction: { transactionId: string }): Promise<null>
  getActionErrorDetails(action: { uuid: string }): Promise<ActionErrorDetails>
  /**
   * Whose changes are made and sent from now on, such as "https://… 5"; null: a guest's. To be told at every start, and
   * when a person comes or goes: null before another token is stored, and who it is as soon as that is known. Changes
   * that one person has left wait for that person.
   */
  setOwner(owner: string | null): Promise<void>
  /** Drops all that is not sent yet, for whoever signs out and was asked. */
  clearQueue(): Promise<void>
  /** For whoever leaves: nothing stays of what they could have taken back, but for what they have not sent. */
  forgetChanges(): Promise<void>
}

export interface ErrorMessage {
  translateId: string
  translateValues?: Record<string, string | number>
}

export type AnyAction = { [Name in ActionName]: ActionObject<Name> }[ActionName]

/** An action as its handler sees it. Whatever it sets to "now" has its `timestamp`. */
export type AppliedAction<Name extends ActionName> = {
  identifiers: IdentifiersOf<Name>
  payload: PayloadOf<Name>
  timestamp: string
  uuid: string
  about?: ChangedEntry | undefined
}

/** How one action is shown, sent, merged and undone. Files `actions/<area>.handlers.ts` hold those of an area. */
export interface ActionHandler<Name extends ActionName = ActionName> {
  /**
   * Shows the change at once. Runs again whenever the view is worked out: it reads nothing but its arguments. Without
   * it the action waits for the server.
   */
  optimistic?(step: DataStep, action: AppliedAction<Name>): void
  /** False: what it needs is not held here, so it waits for the server. */
  isOptimisticUpdatePossible?(data: Data, action: AppliedAction<Name>): boolean
  /** What a caller gets who does not wait for the server; else the action's own record. */
  optimisticServerResponse?(data: Data, action: AppliedAction<Name>): ResultOf<Name> | null
  save(call: SaveCall<Name>): Promise<ResultOf<Name> | null>
  /** Lays the server's answer into the confirmed data; else the answer is the action's own record. */
  merge?(step: DataStep, result: ResultOf<Name>, action: AppliedAction<Name>): void
  /** Asks the server for what it rests on, where a page shows that and this store lacks it. */
  loadMissing?(action: AppliedAction<Name>): Promise<unknown>
  /** What is left of the payload when it says nothing that is so already. Worked out once, before the action applies. */
  narrow?(data: Data, action: AppliedAction<Name>): PayloadOf<Name>
  /** Worked out before the action applies. Several are sent together. Null: it can't be undone. */
  getUndoAction?(data: DataState, action: AppliedAction<Name>): AnyAction | AnyAction[] | null
  /**
   * A later action of the same name on the same record makes this one needless: it is laid under that one, or 'wholly'
   * left out.
   */
  isReplacedByLater?: boolean | 'wholly'
  getErrorMessage?(data: Data, action: AppliedAction<Name>, error: ErrorRecord): ErrorMessage
  /** What somebody typed, where the payload does not have it in words. */
  readTyped?(action: AppliedAction<Name>): Promise<string>
}
/** What colleagues had entered meanwhile, and whoever put something else there had not seen. */
export type Replaced = ReplacedInEntry | ReplacedName
export interface SaveCall<Name extends ActionName> extends AppliedAction<Name> {
  data: Data
  ask: Ask
  /** As `ask`, without the change coming back over the socket. */
  askQuietly: Ask
  /** What colleagues had entered there, unseen: the user is told of it, and taking the change back leads to it. */
  noteReplaced(replaced: readonly Replaced[]): void
  /** Keeps what is already done, such as uploaded files, for the next attempt. */
  updatePayload(payload: PayloadOf<Name>): Promise<void>
}
export type ActionHandlers = { [Name in ActionName]?: ActionHandler<Name> }
export const defineHandlers = (make: (collaborators: Collaborators) => ActionHandlers) => make

// ---- Loading and synchronising

export type LoaderFunctions<R extends LoadedResource> = {
  [Name in LoaderName<R>]?: (
    identifiers: LoadIdentifiersOf<R, Name>,
    params: LoadParamsOf<R, Name>,
  ) => Promise<LoadedOf<R, Name>> | LoadedOf<R, Name>
}
export type LoadersByResource = { [R in LoadedResource]?: LoaderFunctions<R> }
/** Files `<area>.loaders.ts`, in any folder of the store. */
export const defineLoaders = (make: (collaborators: Collaborators) => LoadersByResource) => make

export type CommandTable = {
  [Name in CommandName]?: (params: CommandParamsOf<Name>) => Promise<CommandResultOf<Name>> | CommandResultOf<Name>
}
/** Files `<area>.commands.ts`, in any folder of the store. */
export const defineCommands = (make: (collaborators: Collaborators) => CommandTable) => make

/**
 * What the server sends enters here, and only here: it is laid into the confirmed data, and pages hear what changed for
 * them.
 */
export interface MergeHandlers {
  onListEntriesArrived(arrived: {
    listId: number
    listEntries: readonly ListEntry[]
    user?: User
    forcePersist?: boolean
  }): Promise<void>
  onListElementsArrived(arrived: {
    listId: number
    listElements: readonly ListElement[]
    user?: User
    forcePersist?: boolean
  }): Promise<void>
  onListsArrived(arrived: { lists: readonly List[]; user?: User }): Promise<void>
  onWorkspacesWithListsArrived(arrived: { workspacesWithLists: readonly Workspace[] }): Promise<void>
  onCategorySortOrdersArrived(arrived: {
    listId: number
    categorySortOrders: readonly CategorySortOrder[]
    forcePersist?: boolean
  }): Promise<void>
}

export interface Synchronization {
  getSyncStatus(): object
  createListSynchronization(list: { listId: number } & CopyOptions): Promise<void>
  deleteListSynchronization(list: { listId: number }): Promise<void>
  deactivateListSynchronization(list: { listId: number }): Promise<void>
  triggerListSynchronization(list: { listId: number }): void
  eventuallyTriggerListSynchronization(list: { listId: number }): void
  eventuallySynchronizeListEntries(list: { listId: number }): void
  startBackgroundSynchronization(): Promise<null> | null
  triggerBackgroundSynchronization(): Promise<void>
  /** Settles when nothing is queued or under way. */
  whenIdle(): Promise<void>
}

/** A load that a newer one under the same key makes needless. It asks between its steps, and gives up by itself. */
export interface AbortRequestService {
  start(request: { name: string; abortKey?: string | null | undefined }): {
    wasAborted(): boolean
    getAbortError(): Error
    end(): void
  }
  abort(request: { abortKey: string }): void
  isAbortError(error: unknown): boolean
}

// ---- The whole

export interface StoreSettings {
  /** The server's address; empty: the one that the page came from. */
  serverUrl: string
  appType: string
  clientVersion: string
  pretendToBeOffline: boolean
}

export interface Collaborators {
  settings: StoreSettings
  tavrikFetch: TavrikFetch
  connectionChecker: ConnectionChecker
  SocketService: SocketService
  inMemoryDb: InMemoryDb
  queueStorage: QueueStorage
  optimisticState: OptimisticState
  merge: MergeHandlers
  synchronization: Synchronization
  AbortRequestService: AbortRequestService
  /** To every page. */
  emitEvent(event: StoreEvent): void
  /** Runs one of the commands from inside the store. */
  command<Name extends CommandName>(name: Name, params: CommandParamsOf<Name>): Promise<CommandResultOf<Name>>
  /** Fires when another store of this origin took over: from then on this one sends, stores and tells nothing. */
  ended: AbortSignal
}

/**
 * How the parts are made. A file `parts.ts` in any folder of the store names those that lie there; each is made when
 * first needed.
 */
export type PartFactories = { [Name in keyof Collaborators]?: (collaborators: Collaborators) => Collaborators[Name] }
export const defineParts = (parts: PartFactories): PartFactories => parts

export type { ChangedRecords, TavrikError }
