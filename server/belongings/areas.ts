/** All that areas answer, whoever asks. */
import type { Belongings, EntryEvents, FolderEvents, ListEvents } from './define-belongings'

const files = import.meta.glob<Belongings>('../**/*.belongings.ts', { eager: true, import: 'default' })
export const belongings: readonly Belongings[] = Object.values(files)

interface Events {
  entry: EntryEvents
  list: ListEvents
  folder: FolderEvents
}
type Handler<Answer> = Exclude<Answer, string>

/** What areas do at this event, in the order of their names. Those that have nothing to do are left out. */
export const answersTo = <Owner extends keyof Events, Event extends keyof Events[Owner]>(
  owner: Owner,
  event: Event,
): Handler<Events[Owner][Event]>[] =>
  belongings.flatMap(area => {
    const events = area[owner] as Events[Owner] | 'none'
    const answer = events === 'none' ? 'stays' : events[event]
    return typeof answer === 'string' ? [] : [answer as Handler<Events[Owner][Event]>]
  })
