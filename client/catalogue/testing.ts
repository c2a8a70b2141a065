/** Everything that samples of the kit may ask for: the services of its modules, and every text in English. */
import { type Application, type Module, ObservableValue } from '#client/core'

const modules = import.meta.glob<Module>('/client/ui/**/*.module.ts', { eager: true, import: 'default' })
const files = import.meta.glob<Record<string, string>>('/localization/en/*.json', { eager: true, import: 'default' })

export const texts: Record<string, string> = Object.assign({}, ...Object.values(files))

export const people = ['Mara Lindqvist', 'Jonas Weber', 'Priya Nair'].map((fullname, index) => ({
  id: index + 1,
  fullname,
  username: fullname.split(' ')[0]?.toLowerCase(),
}))

export function withKit(application: Application): Application {
  application.add(Object.values(modules))
  const store = {
    isOnline$: ObservableValue(true),
    onConnectionChanged: () => () => {},
    users: () => ({ load: async () => people }),
    user: ({ id }: { id: number }) => ({ load: async () => people.find(person => person.id === id) }),
  }
  return application.provide('TavrikStore', store as never)
}
