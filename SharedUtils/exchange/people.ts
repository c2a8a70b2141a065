import { foldName } from '../text/fold-name'
import { findNamed } from './cells'

export interface NamedPerson {
  id: number
  displayname?: string | null
  fullname?: string | null
  username?: string | null
}
/** Finds the people whom a cell names, by full names or addresses. None when it names anybody else. */
export type FindPeople = (cell: string) => number[] | undefined

export function makePeopleFinder(people: readonly NamedPerson[]): FindPeople {
  /** Two people of one name are told apart by their addresses only. */
  const ids = new Map<string, number | null>()
  for (const { id, displayname, fullname, username } of people) {
    const names = [displayname, fullname, username].map(name => name && foldName(name))
    for (const name of new Set(names)) if (name) ids.set(name, ids.has(name) ? null : id)
  }
  return cell => {
    const found = findNamed(cell, name => ids.get(foldName(name)))
    return found?.every(id => id !== null) ? [...new Set(found)] : undefined
  }
}
