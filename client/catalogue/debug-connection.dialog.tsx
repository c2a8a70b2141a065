import { ObservableValue, peek } from '#client/core'
import { Button, DialogContent, defineDialog, List, ListRow, ListSection } from '#client/ui'

interface LogEntry {
  id: string
  text: string
  type: 'info' | 'error'
}
type Synchronizations = Readonly<Record<string, { error?: unknown } | null | undefined>>

let lastLog = 0

/** "14:03:07::42": with the hundredths of the second. */
const timeOf = (date: Date) =>
  `${[date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join(':')}::${twoDigits(Math.floor(date.getMilliseconds() / 10))}`
const twoDigits = (number: number) => String(number).padStart(2, '0')

/** How the store and the server get on. Nothing in here changes any data. */
export const DebugConnectionDialog = defineDialog(
  'DebugConnectionDialog',
  { title: 'Connection', isForm: false },
  (_, scope) => {
    const store = scope.service('TavrikStore')
    const connection$ = ObservableValue<object>(store.getConnection())
    scope.own(store.onConnectionChanged(connection => connection$.setValue(connection)))
    const logs$ = ObservableValue<readonly LogEntry[]>([])
    const log = (text: string, type: LogEntry['type'] = 'info') =>
      logs$.setValue([{ id: `log${++lastLog}`, text, type }, ...peek(logs$)])

    const lists$ = ObservableValue<Synchronizations>({})
    const workspaces$ = ObservableValue<Synchronizations>({})
    const fill = (records$: typeof lists$) => (loaded: Synchronizations) =>
      records$.setValue({ ...loaded, ...peek(records$) })
    const set = (records$: typeof lists$, id: number, record: Synchronizations[string]) =>
      records$.setValue({ ...peek(records$), [id]: record })
    store.getActiveListSynchronizations().then(fill(lists$), () => {})
    store.getActiveWorkspaceSynchronizations().then(fill(workspaces$), () => {})
    scope.own(store.onListSynchronizationChanged(({ listId, synchronization }) => set(lists$, listId, synchronization)))
    scope.own(
      store.onWorkspaceSynchronizationChanged(({ workspaceId, synchronization }) =>
        set(workspaces$, workspaceId, synchronization),
      ),
    )

    let count = 0
    async function send(): Promise<void> {
      const number = ++count
      const began = new Date()
      log(`Started request ${number} at ${timeOf(began)}`)
      try {
        await store.currentUser().loadNewsletterStatus()
        log(`Success! ${number}`)
      } catch (error) {
        log(`Error ${number}: ${(error as Error).message}`, 'error')
      }
      const ended = new Date()
      const duration = ended.getTime() - began.getTime()
      log(`Completed request ${number} at ${timeOf(ended)}. The request took ${duration} milliseconds in total`)
    }

    return () => {
      const failed = [lists$, workspaces$].flatMap(records$ =>
        Object.entries(records$.getValue()).filter(([, record]) => record?.error),
      )
      return (
        <DialogContent>
          <List>
            <ListSection>
              <ListRow title={JSON.stringify(connection$.getValue())} />
            </ListSection>
            <Button onPress={() => void send()}>Send request</Button>
            <ListSection>
              {logs$.getValue().map(({ id, text, type }) => (
                <ListRow key={id} title={text} icon={type === 'error' ? 'alert-circle' : undefined} />
              ))}
            </ListSection>
            <ListSection header="Failed synchronisations">
              {failed.map(([id, record], index) => (
                <ListRow key={index} title={id} onPress={() => alert(JSON.stringify(record, null, 2))} />
              ))}
            </ListSection>
          </List>
        </DialogContent>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    DebugConnectionDialog: typeof DebugConnectionDialog
  }
}
