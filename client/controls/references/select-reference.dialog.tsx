/*
 * Offers the entries of one list in a dialog and finishes with the one that was picked or made.
 * Typed words go into query$ and, after a pause, through find(), which fills found$ and notes in
 * answered$ which words it answered. offered$ joins these with entries picked lately and those
 * that stand there already, and isNew$ decides from the same state whether making an entry comes
 * first. Picking and making both end in choose(), which remembers the entry before it closes the
 * dialog.
 */
import {
  anyStringMatches,
  carryOut,
  getEntryDisplayString,
  getListEntryNameForList,
  joinNames,
  nameInSentence,
  ObservableValue,
  peek,
  type TextKey,
  text,
  writeWithName,
} from '#client/core'
import { describeError } from '#client/shell'
import { type Choices, DialogHeader, defineDialog, OptionList, type OverCell, withWholeInput } from '#client/ui'
import type { FilterTree, ListEntry, NewEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { getDateDisplayString } from '#shared/dates/display'
import { isEntryValueReadOnlyForElement } from '#shared/elements/elements'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { latest } from '../latest'
import { makeEntrySummary } from './entry-summary'
import { compileHoldsEveryWord, makeEntrySearch } from './search-entries'
import { valuesOfTitle } from './typed-title'

/**
 * What a caller's own createEntry gets: the loaded fields, and values already filled from the
 * typed title and fitted to the filter.
 */
export interface CreationParameters {
  listElements: readonly ListElement[]
  listEntryPrototype: NewEntry
}

export interface SelectReferenceInput {
  dialogTitle?: string
  /** The list whose entries are offered. */
  childList: List
  /** Loaded where the caller does not have them. */
  childListElements?: readonly ListElement[]
  allowCreation?: boolean
  excludedUUIDs?: readonly string[]
  /** Those that stand there already. Whoever names one finds it marked, and doesn't make it a second time. */
  chosenUUIDs?: readonly string[]
  /** Left out of the summaries. */
  hiddenListElementUuids?: readonly string[]
  /** Narrows what is offered; a new entry is made to match it. */
  filter?: FilterTree | null
  /** In place of the usual way to make an entry. */
  createEntry?: (parameters: CreationParameters) => Promise<ListEntry>
  /** Over a cell: whether Tab leads on to the next one, behind the entry that it chooses. */
  onTab?: () => boolean
}

/**
 * Applied when a choice is stored, so the stored list stays this short.
 */
const maxRecent = 5
const maxFound = 25
/** In milliseconds, after the last key. */
const searchPause = 500
/**
 * Besides grouping the options, the section decides what a press does: one from 'chosen' closes
 * the dialog without a result.
 */
type Section = 'recently-selected-entries' | 'all-entries' | 'chosen'
const titles: Record<Section, TextKey> = {
  'recently-selected-entries': 'ADD_ENTRY_CONTROL.RECENTLY_SELECTED',
  'all-entries': 'CONTROLS.ALL_ENTRIES',
  chosen: 'CONTROLS.REFERENCES.ALREADY_CHOSEN',
}
interface OfferedReference {
  entry: ListEntry
  section: Section
}

/** One entry of a list: searched, picked lately, or made on the spot. */
export const SelectReferenceDialog = withWholeInput(
  defineDialog<{ given: SelectReferenceInput }, ListEntry>(
    'SelectReferenceDialog',
    { size: 'small', isForm: false, maxWidthInDropdownMode: 400 },
    ({ given$ }, scope, $dialog) => {
      // Read once. What the caller changes in given$ while the dialog is open has no effect.
      const given = peek(given$)
      const { childList, allowCreation = true, chosenUUIDs = [], hiddenListElementUuids, filter = null } = given
      // Entries that stand there already are kept out of the search and the recent ones, so they
      // can only turn up in their own section.
      const excludedUUIDs = [...(given.excludedUUIDs ?? []), ...chosenUUIDs]
      const listId = childList.id
      const store = scope.service('TavrikStore')
      const templates = scope.service('ElementsTextTemplates')
      const title = given.dialogTitle ?? getListEntryNameForList({ list: childList })
      // The fields are held twice: as a promise for the search and for creating, which must wait
      // for them, and below as an observable for drawing, which starts with an empty list.
      const elements = given.childListElements
        ? Promise.resolve(given.childListElements)
        : store.elements({ listId }).load()
      const elements$ = scope.AsyncComputedObservableValue(
        [],
        () => given.childListElements ?? store.elements({ listId }).load(),
        [] as readonly ListElement[],
      )

      // ---- What is offered
      const query$ = ObservableValue('')
      const found$ = ObservableValue<readonly ListEntry[]>([])
      const error$ = ObservableValue<string | null>(null)
      // True only until the first search has ended, with or without success; isSearching$ turns
      // true again for each later one.
      const isLoading$ = ObservableValue(true)
      const isSearching$ = ObservableValue(true)
      /** For which words the entries were found. */
      const answered$ = ObservableValue<string | undefined>(undefined)
      const hiddenUuids = hiddenListElementUuids ?? []
      const search = latest(
        makeEntrySearch(scope, { listId, elements, filter, excludedUUIDs, hiddenUuids, limit: maxFound }),
      )
      async function find(typed: string): Promise<void> {
        const query = typed.trim()
        error$.setValue(null)
        isSearching$.setValue(true)
        try {
          const found = await search(query)
          // Without a result nothing is touched, neither the entries nor the two flags below.
          if (!found) return
          found$.setValue(found)
          answered$.setValue(query)
        } catch (error) {
          // found$ and answered$ keep what the last successful search left. As answered$ then
          // differs from the typed words, isNew$ stays false after a failure.
          error$.setValue(describeError(TavrikError.from(error)))
        }
        isSearching$.setValue(false)
        isLoading$.setValue(false)
      }
      // The newest entries are asked for at once; the pause below applies only to what is typed
      // afterwards.
      void find('')
      scope.own(scope.DebouncedObservableValue(query$, searchPause).onChange(query => void find(query)))

      const recentUuids$ = scope.PersistedObservableValue<readonly string[]>({
        key: `tavrik-select-reference-dialog--recently-selected--${childList.uuid}`,
        value: [],
        storage: scope.service('LocalStorageService'),
      })
      const stored = peek(recentUuids$)
      // The stored value comes from local storage, so its shape is checked before use. The result
      // is fixed for this opening: a choice made now shows up among the recent ones next time.
      const wanted = Array.isArray(stored) ? stored.filter(uuid => !excludedUUIDs.includes(uuid)) : []
      // Without UUIDs it answers at once and sends no request.
      const loadEntries = async (uuids: readonly string[]): Promise<readonly ListEntry[]> =>
        uuids.length ? store.entries({ listId }).loadViaUUID({ uuids: [...uuids] }) : []
      // Entries deprecated since they were picked are dropped here, after loading, as the stored
      // UUIDs don't tell.
      const recent$ = scope.AsyncComputedObservableValue(
        [],
        async () => (await loadEntries(wanted)).filter(({ deprecated_at }) => !deprecated_at),
        [],
      )
      const chosen$ = scope.AsyncComputedObservableValue([], () => loadEntries(chosenUUIDs), [])
      // Compiled once for each change of the words or fields, and then applied to every offered
      // entry.
      const holdsQuery$ = scope.ComputedObservableValue([query$, elements$], (query, elements) =>
        compileHoldsEveryWord(query, elements),
      )
      // An entry can appear twice, once as picked lately and once as found. What stands there
      // already is added only when words are typed, in front or at the end.
      const offered$ = scope.ComputedObservableValue((): readonly OfferedReference[] => {
        // Holds back the recent entries too until the first search has ended, so that the list
        // appears in one piece.
        if (isLoading$.getValue()) return []
        const query = query$.getValue().trim()
        const recent = recent$.getValue().filter(({ displayString }) => anyStringMatches([displayString ?? ''], query))
        const others: readonly OfferedReference[] = [
          ...recent.map(entry => ({ entry, section: 'recently-selected-entries' as const })),
          ...found$.getValue().map(entry => ({ entry, section: 'all-entries' as const })),
        ]
        const holdsQuery = holdsQuery$.getValue()
        const chosen = (query ? chosen$.getValue().filter(holdsQuery) : []).map(entry => ({
          entry,
          section: 'chosen' as const,
        }))
        // Decides the place of the chosen ones. If "Oak board" stands there already and "oak
        // board" is typed, it comes first, so Enter doesn't link some other entry. They also lead
        // when no other entry holds every word; otherwise they go last.
        const isNamed = chosen.some(({ entry }) => entry.displayString?.toLowerCase() === query.toLowerCase())
        return isNamed || !others.some(({ entry }) => holdsQuery(entry))
          ? [...chosen, ...others]
          : [...others, ...chosen]
      })

      /** Else Enter after a new name would link an entry that happens to hold one of its words. */
      const isNew$ = scope.ComputedObservableValue(() => {
        // The answer must belong to exactly these words. When "Oak" was answered and "Oak 27" is
        // typed, this stays false through the pause and the request; only then do the offered
        // entries tell whether one holds both words.
        const query = query$.getValue().trim()
        return (
          query !== '' &&
          answered$.getValue() === query &&
          !offered$.getValue().some(({ entry }) => holdsQuery$.getValue()(entry))
        )
      })

      // ---- Choosing and making
      async function choose(entry: ListEntry): Promise<void> {
        // Moves the entry to the front without repeating it. From a, b, c, d, e, picking c gives
        // c, a, b, d, e, and picking f gives f, a, b, c, d.
        recentUuids$.setValue(
          [entry.uuid, ...peek(recentUuids$).filter(uuid => uuid !== entry.uuid)].slice(0, maxRecent),
        )
        await $dialog.finish(entry)
      }
      // Keeps a second Enter from making a second entry while the first is under way. It is
      // cleared in the finally block, so a failed attempt can be repeated.
      let isCreating = false
      async function create(): Promise<void> {
        if (!allowCreation || isCreating) return
        isCreating = true
        const entryService = scope.service('EntryService')
        // Taken before the first await: what is typed while the entry is being made no longer
        // changes it.
        const typed = peek(query$).trim()
        try {
          const entry = await createFrom(typed)
          // No entry came of it, as when the creation dialog was closed. This dialog stays open
          // with its words.
          if (!entry) return
          await choose(entry)
          // It would stay without a name: nothing else leads to it.
          const title = peek(elements$).find(({ isPrimary }) => isPrimary)
          // A title that can't be written by hand, or a list without one, gives no reason to open
          // the entry.
          const isNamedByHand = title !== undefined && !isEntryValueReadOnlyForElement(title)
          if (!typed && !entry.displayString && isNamedByHand && !given.createEntry)
            carryOut(entryService.openEntryModal({ list: childList, listEntry: entry, beginsWithTitle: true }))
        } finally {
          isCreating = false
        }
      }
      // Tries three ways in order: the caller's createEntry, the creation dialog configured for
      // the list, and the store. All three start from the same prototype.
      async function createFrom(typed: string): Promise<ListEntry | undefined> {
        const listElements = await elements
        const values = typed ? valuesOfTitle(scope, typed, listElements) : {}
        const user = scope.service('AuthenticationService')
        // With a filter, the typed values are fitted to it, so that the new entry belongs to what
        // this dialog offers. Without one they are used as they are.
        const listEntryPrototype = filter
          ? await store
              .entries({ listId })
              .tryToMatchFilter({ listEntry: values, filter, userId: user.getCurrentUserId() })
          : values
        if (given.createEntry) return given.createEntry({ listElements, listEntryPrototype })
        const appConfig = scope.service('appConfig')
        if (appConfig.getInContext('useDialogForCreationOfEntriesInList', { list: childList })) {
          const context = {
            list$: ObservableValue(childList),
            listElements$: ObservableValue(listElements),
            entryPrototype: listEntryPrototype,
          }
          const dialog = await appConfig.getInContext('getCreateEntryDialogForList', context)
          // A missing dialog and a rejected one both become undefined, on which create() stops
          // without choosing anything.
          return (await dialog?.open({ containerKey: $dialog.containerKey }).catch(() => undefined)) as
            | ListEntry
            | undefined
        }
        return store.dispatch(store.entry({ listId, uuid: createUUID() }).create(listEntryPrototype))
      }

      const { onTab } = given
      // Exists only if the caller passed onTab; without it the list isn't told that it lies over a
      // cell.
      const overCell: OverCell | undefined = onTab && {
        // The caller is asked first. If it has no next cell, nothing is chosen and false is
        // returned; otherwise the entry is chosen without waiting for the dialog to finish.
        leave(choose) {
          if (!onTab()) return false
          choose()
          return true
        },
        close: () => void $dialog.cancel(),
        leadsOn: true,
      }
      const entryName = nameInSentence(childList)
      const summarize = makeEntrySummary(templates, elements$, hiddenListElementUuids)
      const userSettings = scope.service('AuthenticationService').getUserSettings()
      const timezone = scope.service('AuthenticationService').getTimezone()
      /** When and by whom it was made and changed: two entries can have one name. */
      const writeOrigin = (entry: ListEntry) =>
        [
          ['ELEMENTCATEGORIES.CREATED_AT', entry.created_at, entry.created_by_displayname] as const,
          ['ELEMENTCATEGORIES.UPDATED_AT', entry.updated_at, entry.updated_by_displayname] as const,
        ]
          .flatMap(([title, startDate, name]) => {
            // A missing date drops its whole line, so an entry that has only a creation date gets
            // a tip of one line.
            const date = startDate && getDateDisplayString({ startDate, timezone, userSettings })
            return date ? writeWithName(text(title), joinNames([date, name])) : []
          })
          .join('\n')
      // The options here stay empty because OptionList gets the current ones as a property of its
      // own. This object only says how to name, group and create them.
      const choices: Choices<OfferedReference> = {
        options: [],
        // The section belongs to the key, since an entry that was picked lately and also found
        // would otherwise give two options with one key.
        getKeyForOption: ({ entry, section }) => `${section} ${entry.uuid}`,
        getTitleForOption: ({ entry }) => getEntryDisplayString(entry, childList),
        getSubTitleForOption: ({ entry }) => summarize(entry),
        getTipForOption: ({ entry }) => writeOrigin(entry),
        groupBy: 'section',
        getTitleForGroup: section => text(titles[section as Section]),
        ...(allowCreation && { createOption: () => Promise.reject() }),
        // Not among what is spread, which would ask for it once.
        get createButtonText() {
          // Read anew at each access, so the button follows the typed words.
          const typed = query$.getValue().trim()
          return typed
            ? text('CONTROLS.REFERENCES.CREATE_NEW_ENTRY_WITH_TEXT', { entryName, text: typed })
            : text('CONTROLS.REFERENCES.CREATE_NEW_ENTRY', { entryName })
        },
      }
      // The note about the newest entries shows only when nothing was typed and the search came
      // back full, with 25 entries; with 24 the list has no more to offer. Pressing an entry that
      // stands there already cancels, as there is nothing to add.
      return () => (
        <>
          <DialogHeader title={title} />
          {error$.getValue() && (
            <p class="tavrik-ui-select__empty">
              <span class="ui-field__error">{error$.getValue()}</span>
            </p>
          )}
          <OptionList
            choices={choices}
            options={offered$.getValue()}
            label={title}
            hasSearch
            hasShortSubTitles
            query$={query$}
            isSearching={isSearching$.getValue()}
            createsFirst={allowCreation && isNew$.getValue()}
            isOutdated={answered$.getValue() !== query$.getValue().trim()}
            emptyText={text('CONTROLS.REFERENCES.NOTHING_TO_PICK')}
            isSelected={offered => offered?.section === 'chosen'}
            onPress={offered =>
              void (offered && (offered.section === 'chosen' ? $dialog.cancel() : choose(offered.entry)))
            }
            onCreate={() => void create()}
            note={
              found$.getValue().length === maxFound && answered$.getValue() === ''
                ? text('CONTROLS.REFERENCES.NEWEST_ONLY', { count: maxFound })
                : undefined
            }
            overCell={overCell}
          />
        </>
      )
    },
  ),
)

/**
 * Adds the dialog's name and types to those that '#client/ui' knows. It has no effect at run time.
 */
declare module '#client/ui' {
  interface Dialogs {
    SelectReferenceDialog: typeof SelectReferenceDialog
  }
}
