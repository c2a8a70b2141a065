/**
 * In comments and messages, an @ offers the people who are there, and a picture dropped on the text mentions its
 * person.
 */
import { once, uniqBy } from 'es-toolkit'
import {
  anyStringMatches,
  closestFirst,
  getCaretPositionInContentEditableElement,
  hasAnswer,
  insertTextAtCaretPosition,
  keepTrying,
  placeCaretAtEndOfContentEditableElement,
  type Scope,
  type Stop,
  setTextSelection,
  text,
} from '#client/core'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { eastAsianLetters, usernameToMentionAllUsers } from '#shared/formats/usernames'
import { userDndTarget } from '../drag/user-dnd'
import { faceOf } from '../marks/face-of'
import { type AutocompleteOptions, makeAutocomplete } from './autocomplete'
import type { Suggestion } from './suggestion-menu'

interface Mentions extends Pick<AutocompleteOptions, 'getMobileOffsetBottomAnchor'> {
  /** Where the text belongs. A list brings its workspace along. */
  list?: { id?: number; workspaceId: number }
  workspace?: { id?: number }
  /** What is said of some beside their names, by their ids. */
  findRemarks?: (people: readonly User[]) => Promise<ReadonlyMap<number, string>>
}

type Mentionable = Pick<User, 'username' | 'fullname'> & Partial<User>

const mentionText = new RegExp(`(?<=(?:^|[\\s${eastAsianLetters}])[@＠])\\S*`, 'g')
const beginsEastAsian = new RegExp(`^[${eastAsianLetters}]`)
/**
 * What follows the @ in whose word the caret stands, and where it begins. An @ inside a word, as in an address, begins
 * none.
 */
export function mentionAt(written: string, caret: number): { query: string; start: number } | undefined {
  const all = [...written.matchAll(mentionText)].map(({ 0: query, index: start }) => ({ query, start }))
  const found = all.find(({ query, start }) => start <= caret && caret <= start + query.length)
  // Without a space, the sentence goes on right behind the caret.
  return found && beginsEastAsian.test(written.slice(caret))
    ? { ...found, query: written.slice(found.start, caret) }
    : found
}

/** One part that fails leaves the other on offer: a name can still be typed. */
async function loadPeople(
  scope: Scope,
  { list, workspace }: Mentions,
): Promise<{ people: User[]; failures: TavrikError[] }> {
  const store = scope.service('TavrikStore')
  const listId = list?.id
  const workspaceId = workspace?.id ?? list?.workspaceId
  const ofWorkspace = async (workspaceId: number) =>
    (await store.currentUser().hasPermissions({ workspaceId, permissions: ['getWorkspaceAccesses'] }))
      ? store.workspaceUsers({ workspaceId }).load({ includeParentAccesses: true })
      : []
  const parts = await Promise.allSettled([
    listId ? store.listUsers({ listId }).load() : [],
    workspaceId ? ofWorkspace(workspaceId) : [],
  ])
  for (const part of parts)
    if (part.status === 'rejected') console.error('Users could not be loaded', { listId, workspaceId }, part.reason)
  return {
    people: uniqBy(
      parts.flatMap(part => (part.status === 'fulfilled' ? part.value : [])),
      ({ id }) => id,
    ),
    failures: parts.flatMap(part => (part.status === 'rejected' ? TavrikError.from(part.reason) : [])),
  }
}

/** Without them the names are of use, too. */
const findRemarks = ({ findRemarks }: Mentions, people: readonly User[]) =>
  findRemarks?.(people).catch(error => {
    console.error('Who sees a text could not be found out', error)
    return new Map<number, string>()
  }) ?? new Map<number, string>()

/**
 * For an editable element: `directive(mentions(scope, { list }))`. The people are loaded when it first gets the focus.
 */
export const mentions =
  (scope: Scope, options: Mentions) =>
  (element: HTMLElement): Stop => {
    const life = scope.child('mentions')
    let people: readonly Mentionable[] = []
    let remarks: ReadonlyMap<number | undefined, string> = new Map()
    const load = keepTrying(life, async () => {
      const found = await loadPeople(life, options)
      remarks = await findRemarks(options, found.people)
      people = found.people
      // Whoever types fast has written the name by now.
      if (people.length) autocomplete.refresh()
      const failure = found.failures.find(error => !hasAnswer(error))
      if (failure) throw failure
    })
    const loadOnce = once(load)
    life.listen(element, 'focusin', loadOnce)
    if (element.contains(document.activeElement)) loadOnce()

    /** Whoever types a space there as well means the one that came with the name. */
    let behindName: number | undefined
    life.listen<InputEvent>(element, 'beforeinput', event => {
      const isThere = getSelection()?.isCollapsed && getCaretPositionInContentEditableElement(element) === behindName
      if (event.data === ' ' && isThere) event.preventDefault()
      behindName = undefined
    })

    function getSuggestions({ text: written, caretPosition }: { text: string; caretPosition: number }): Suggestion[] {
      const mention = mentionAt(written, caretPosition)
      if (!mention) return []
      const { query, start } = mention
      const everyone: Mentionable = { username: usernameToMentionAllUsers, fullname: text('ALL') }
      const namesOf = ({ fullname, username }: Mentionable) => [fullname, username]
      const named = closestFirst(
        people.filter(person => anyStringMatches(namesOf(person), query)),
        query,
        namesOf,
      )
      // Enter takes the first. Whoever begins the name of one person must not call all of them.
      const typed = query.toLowerCase()
      const namesOfAll = [everyone.username, everyone.fullname].map(name => name.toLowerCase())
      const isForAll = namesOfAll.some(name => name.startsWith(typed))
      const offered =
        !typed || namesOfAll.includes(typed) ? [everyone, ...named] : [...named, ...(isForAll ? [everyone] : [])]
      return offered.map(person => ({
        key: person.username,
        title: person.fullname,
        subtitle: [`@${person.username}`, remarks.get(person.id)].filter(Boolean).join(' · '),
        user: person === everyone ? { name: person.fullname, icon: 'users' } : faceOf(person),
        characterIndexForPositioning: start,
        onSelect() {
          setTextSelection({ element, fromIndex: start - 1, toIndex: start + query.length, asRead: true })
          insertTextAtCaretPosition(`@${person.username} `)
          behindName = getCaretPositionInContentEditableElement(element)
        },
      }))
    }
    const autocomplete = makeAutocomplete(life, {
      element,
      getSuggestions,
      getMobileOffsetBottomAnchor: options.getMobileOffsetBottomAnchor,
    })

    function append({ username }: Mentionable): void {
      element.focus()
      placeCaretAtEndOfContentEditableElement(element)
      // Right behind a word it would be no mention.
      insertTextAtCaretPosition(`${/\S$/.test(element.textContent ?? '') ? ' ' : ''}@${username} `)
    }
    life.own(userDndTarget(life, append)(element.closest<HTMLElement>('.tavrik-ui-list__row') ?? element))
    return () => life.end()
  }
