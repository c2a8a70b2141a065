import './entry-dialogs.css'
import { uniq } from 'es-toolkit'
import { fieldViewOf, readValue } from '#client/controls'
import {
  component,
  getListEntryNameForList,
  joinSentences,
  nameInSentence,
  type Observable,
  ObservableValue,
  peek,
  text,
} from '#client/core'
import { ListFilter } from '#client/filters'
import { explainFormerReaders, explainLostValues, explainNewReaders, findLostValues } from '#client/lists'
import {
  Button,
  DialogContent,
  DialogHeader,
  DialogToggle,
  defineDialog,
  Icon,
  iconOf,
  ListSection,
  Loaded,
  load,
  Notice,
  ResourceIcon,
  Select,
} from '#client/ui'
import type { FilterTree, ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesById, elementcategoriesByName } from '#shared/elements/element-categories'
import { canTakeValuesOf, isPaired } from '#shared/elements/elements'
import { subentryKeysOf } from '#shared/entries/subentry-paths'
import { isFilterEmpty } from '#shared/filters/filter-tree'
import { isListTaskListOfChat } from '#shared/lists/resource-types'
import { nameWithFolder } from '#shared/places/names'
import { createUUID } from '#shared/utils/random'
import { namePartnerLists } from '../partner-lists'
import { belowItsRow, PlaceRow } from '../place-row'
import { type FieldMap, findDoubledFields, findDoubtfulFields, isObvious, proposeTarget } from './field-mapping'

interface MoveEntriesInput {
  /** Where they come from. */
  list: List
  copyEntries: boolean
  /** Then all that pass the filter go, but for those named. */
  shouldMoveAll?: boolean
  listEntryUuids: readonly string[]
  filter?: ListFilter | FilterTree | null
}

interface Mapping {
  sourceListElements: readonly ListElement[]
  targetListElements: readonly ListElement[]
  entries: readonly ListEntry[]
  /** How many of these lie below the others. */
  subentryCount: number
  map$: ObservableValue<FieldMap>
  doubtful$: ObservableValue<ReadonlySet<string>>
  /** It was never looked at, or changed since. */
  needsReview: boolean
  hasChanged: boolean
  newReaders: string
  formerReaders: string
}

/** Takes entries to another list, with the values for which that has a field. */
export const MoveEntriesDialog = defineDialog<MoveEntriesInput, ListEntry[]>(
  'MoveEntriesDialog',
  { size: 'medium', isForm: false },
  (props, scope, $dialog) => {
    const source = peek(props.list$)
    const copyEntries = peek(props.copyEntries$)
    const shouldMoveAll = peek(props.shouldMoveAll$) === true
    const uuids = peek(props.listEntryUuids$)
    const isMany = shouldMoveAll || uuids.length > 1
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const lists = scope.service('ListModelService')
    const cache = scope.service('WorkspacesAndListsLiveCache')

    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const mayAddTo = ({ id }: List) => hasPermissionsInResource({ listId: id, permissions: ['createListEntries'] })

    const target$ = ObservableValue<List | undefined>(undefined)
    const isMappingShown$ = ObservableValue(false)
    const hasDoubles$ = ObservableValue(false)

    async function proposeList(): Promise<void> {
      const [workspaces, last] = await Promise.all([
        cache.getWorkspacesWithLists(),
        lists.getLastTargetList({ listAllId: source.id }),
      ])
      // Nobody looks for a task in the list of a chat, which no sidebar shows.
      const all = workspaces
        .flatMap(workspace => (workspace.lists ?? []).filter(list => !isListTaskListOfChat({ list, workspace })))
        .filter(mayAddTo)
      const isLastUsable = last && last.uuid !== source.uuid && all.some(({ uuid }) => uuid === last.uuid)
      if (!peek(target$)) setTargetList(isLastUsable ? last : proposeTarget(source, all))
    }
    const proposal = load(scope, async () => {
      // Without a proposal the user chooses.
      await proposeList().catch(() => {})
      return true as const
    })

    function setTargetList(list: List | undefined): void {
      hasDoubles$.setValue(false)
      isMappingShown$.setValue(false)
      target$.setValue(list)
    }

    /** All that go, with their subentries. */
    async function loadEntries(elements: readonly ListElement[]): Promise<Pick<Mapping, 'entries' | 'subentryCount'>> {
      const accessor = store.entries({ listId: source.id })
      const tree = findTree(elements)
      const named = new Set(uuids)
      let level: readonly ListEntry[] = shouldMoveAll
        ? (await accessor.loadAll({ filter: getCriteria() ?? null })).filter(({ uuid }) => !named.has(uuid))
        : await accessor.loadViaUUID({ uuids: [...uuids] })
      const chosen = level.length
      const found = new Map<string, ListEntry>()
      while (level.length) {
        for (const entry of level) found.set(entry.uuid, entry)
        const below = tree ? level.flatMap(entry => entry[subentryKeysOf(tree).references] ?? []) : []
        const missing = uniq(below).filter(uuid => !found.has(uuid))
        level = missing.length ? await accessor.loadViaUUID({ uuids: missing }) : []
      }
      return { entries: [...found.values()], subentryCount: found.size - chosen }
    }

    /** An answer for a list that is the target no longer is dropped. */
    const mapping = load(scope, [target$], async (target): Promise<Mapping | null> => {
      if (!target) return null
      const suggestions = await lists.getListElementMapSuggestions({
        sourceListAllId: source.uuid,
        targetListAllId: target.uuid,
      })
      const doubtful = findDoubtfulFields(suggestions)
      const needsReview = !suggestions.suggestionsMap_updated_at || doubtful.size > 0
      const loaded = await loadEntries(suggestions.sourceListElements)
      const [newReaders, formerReaders] = await Promise.all([
        explainNewReaders(scope, loaded.entries, source, target),
        copyEntries ? '' : explainFormerReaders(scope, loaded.entries, suggestions.sourceListElements, source, target),
      ])
      isMappingShown$.setValue(needsReview)
      return {
        ...suggestions,
        ...loaded,
        map$: ObservableValue<FieldMap>(suggestions.suggestionsMap),
        doubtful$: ObservableValue<ReadonlySet<string>>(doubtful),
        needsReview,
        hasChanged: doubtful.size > 0 && Boolean(suggestions.suggestionsMap_updated_at),
        newReaders,
        formerReaders,
      }
    })

    const getCriteria = (): FilterTree | undefined => {
      const filter = peek(props.filter$)
      const tree =
        filter instanceof ListFilter ? (filter.listId === source.id ? filter.buildFilterCriteria() : null) : filter
      return tree && !isFilterEmpty(tree) ? tree : undefined
    }

    /** Whoever is faster than the answer need not press again, unless there is something to look at. */
    async function findMapping(): Promise<Mapping | null> {
      const { at } = peek(mapping.state$)
      if (at === 'loading')
        await new Promise<void>(go => scope.own(mapping.state$.onChange(state => state.at !== 'loading' && go())))
      const state = peek(mapping.state$)
      if (state.at !== 'loaded') return null
      return at === 'loading' && state.value && hasToBeSeen(state.value) ? null : state.value
    }

    $dialog.onConfirm(async resolve => {
      const loaded = await findMapping()
      const target = peek(target$)
      // Without a mapping the values would stay behind.
      if (!target || !loaded) return
      const map = peek(loaded.map$)
      const doubled = findDoubledFields(map)
      hasDoubles$.setValue(doubled.size > 0)
      if (doubled.size) {
        loaded.doubtful$.setValue(doubled)
        isMappingShown$.setValue(true)
        return
      }
      const created = await store.dispatch(
        store.entries({ listId: source.id }).moveListEntriesToList({
          targetListId: target.id,
          listEntryUuids: [...uuids],
          listEntryUuidMap: shouldMoveAll ? null : Object.fromEntries(uuids.map(uuid => [uuid, createUUID()])),
          suggestionsMap: { ...map },
          deprecateSourceEntries: !copyEntries,
          shouldMoveAll,
          filter: getCriteria(),
        }),
      )
      // Subentries that went along are not counted.
      tellDone(shouldMoveAll ? created.length : uuids.length, target)
      void store.triggerListSynchronization({ listId: target.id } as never)
      resolve(created)
    })

    function tellDone(count: number, target: List): void {
      const values = {
        count,
        list: nameWithFolder(target, peek(cache.allWorkspaces$)),
        entryName: getListEntryNameForList({ list: source }),
        entryNamePlural: nameInSentence(source, 2),
      }
      const verb = copyEntries ? 'COPIED' : 'MOVED'
      scope
        .service('ToastService')
        .success(text(`LIST_ENTRIES.${verb}_${count === 1 ? 'ONE_ENTRY' : 'MULTIPLE_ENTRIES'}`, values))
    }

    function nameTarget(): string | undefined {
      const target = target$.getValue()
      return target && nameWithFolder(target, cache.allWorkspaces$.getValue())
    }
    const chooseList = () =>
      dialogs.createDialog(
        'SelectListDialog',
        {
          selectedList: peek(target$),
          isListDisabled: (list: List) => list.uuid === source.uuid || !mayAddTo(list),
          dialogTitle: text('MOVE_ENTRIES.TARGET'),
        },
        belowItsRow,
      )
    const named = { ...scope.service('AppRules').getTranslateValues({ list: source }) }
    const title = text(`LIST_ENTRIES.${copyEntries ? 'COPY' : 'MOVE'}_${isMany ? 'ENTRIES' : 'ENTRY'}`, named)

    function findMapped(): Mapping | null {
      const state = mapping.state$.getValue()
      return state.at === 'loaded' ? state.value : null
    }
    /** The fields that refer from some of the entries to others, each with the one that takes its values. */
    function findReferring(): [ListElement, ListElement | undefined][] {
      const found = findMapped()
      if (!found) return []
      const { sourceListElements, targetListElements, entries, map$ } = found
      const map = map$.getValue()
      return sourceListElements.flatMap(element =>
        entries.some(entry => readValue(entry, element, 'references')?.length)
          ? [[element, targetListElements.find(({ uuid }) => uuid === map[element.uuid])]]
          : [],
      )
    }
    /** Those that refer to some of the entries, and know nothing of the other list. */
    function tellOfPartners(): string {
      const left = findReferring().filter(([own, target]) => isPaired(own) && !(target && isPaired(target)))
      const lists = namePartnerLists(
        scope,
        left.map(([own]) => own),
      )
      return lists && text('MOVE_ENTRIES.REFERRED_TO_HERE', { lists })
    }
    function tellOfOriginals(): string {
      const losesReferences = findReferring().some(([own, target]) => target && (isPaired(target) || !isPaired(own)))
      return text(`MOVE_ENTRIES.ORIGINALS_${losesReferences ? 'ARCHIVED' : 'STAY'}`, { list: source.name })
    }

    return () => (
      <>
        <DialogHeader title={title} submit={text(copyEntries ? 'BUTTONS.COPY' : 'BUTTONS.MOVE')} />
        <DialogContent class="tavrik-entry-form">
          <Loaded of={proposal}>
            {() => (
              <ListSection>
                <DialogToggle opens={chooseList} onResult={list => setTargetList(list ?? undefined)}>
                  <PlaceRow
                    tag="button"
                    left={
                      target$.getValue() && (
                        <ResourceIcon resource={target$.getValue()} resourceType="list" size="bare" />
                      )
                    }
                    title={text('MOVE_ENTRIES.TARGET')}
                    place={nameTarget() ?? text('NO_SELECTION')}
                    opens="dropdown"
                  />
                </DialogToggle>
              </ListSection>
            )}
          </Loaded>
          {target$.getValue() && (
            <Loaded of={mapping}>
              {found =>
                found && (
                  <FieldMapping
                    mapping={found}
                    isShown$={isMappingShown$}
                    hasDoubles$={hasDoubles$}
                    sourceName={source.name}
                    targetName={target$.getValue()?.name ?? ''}
                  />
                )
              }
            </Loaded>
          )}
          {target$.getValue() && (
            <p class="tavrik-field-mapping__summary">
              {joinSentences([
                ...(copyEntries ? [] : [tellOfOriginals(), findMapped()?.formerReaders, tellOfPartners()]),
                findMapped()?.newReaders,
              ])}
            </p>
          )}
        </DialogContent>
      </>
    )
  },
)

/** Who made an entry and when is not for anybody to map. */
const findOwn = ({ sourceListElements }: Pick<Mapping, 'sourceListElements'>) =>
  sourceListElements.filter(({ elementcategory }) => !elementcategoriesById[elementcategory].isStatic)

function hasToBeSeen(mapping: Mapping): boolean {
  const { needsReview, hasChanged, map$, targetListElements, entries } = mapping
  const [own, map] = [findOwn(mapping), peek(map$)]
  const lost = explainLostValues(findLostValues(map, own, targetListElements, entries))
  return needsReview && (hasChanged || lost !== '' || !isObvious(map, own, targetListElements))
}

const findTree = (elements: readonly ListElement[]) =>
  elements.find(({ elementcategory }) => elementcategory === elementcategoriesByName.Subentries.id)

interface FieldMappingProps {
  mapping: Mapping
  isShown$: ObservableValue<boolean>
  hasDoubles$: Observable<boolean>
  sourceName: string
  targetName: string
}

const FieldMapping = component<FieldMappingProps>(
  'tavrikFieldMapping',
  ({ mapping$, isShown$, hasDoubles$, sourceName$, targetName$ }) =>
    () => {
      const { targetListElements, entries, subentryCount, map$, doubtful$, hasChanged } = mapping$.getValue()
      const map = map$.getValue()
      const own = findOwn(mapping$.getValue())
      const left = own.filter(({ uuid }) => !map[uuid]).length
      const lost = explainLostValues(findLostValues(map, own, targetListElements, entries))
      const warning = lost && <Notice kind="warning">{lost}</Notice>
      const goesAlong = subentryCount > 0 && map[findTree(own)?.uuid ?? ''] && (
        <p class="tavrik-field-mapping__summary">
          {text('MOVE_ENTRIES.SUBENTRIES_GO_ALONG', { count: subentryCount })}
        </p>
      )
      if (!isShown$.getValue()) {
        return (
          <>
            {goesAlong}
            <p class="tavrik-field-mapping__summary">
              {left
                ? text('MOVE_ENTRIES.SOME_FIELDS_STAY', { count: left })
                : lost || text('MOVE_ENTRIES.ALL_FIELDS_GO')}
              <Button kind="quiet" size="s" onPress={() => isShown$.setValue(true)}>
                {text('MOVE_ENTRIES.CHANGE_MAPPING')}
              </Button>
            </p>
            {left > 0 && warning}
          </>
        )
      }
      return (
        <>
          {goesAlong}
          {hasDoubles$.getValue() && <Notice kind="error">{text('MOVE_ENTRIES.FIELD_CHOSEN_TWICE')}</Notice>}
          {hasChanged && !hasDoubles$.getValue() && (
            <Notice kind="warning">{text('MOVE_ENTRIES.MAPPING_CHANGED')}</Notice>
          )}
          <table class="tavrik-field-mapping">
            <thead>
              <tr>
                <th dir="auto">{sourceName$.getValue()}</th>
                <th dir="auto">{targetName$.getValue()}</th>
              </tr>
            </thead>
            <tbody>
              {own.map(element => (
                <tr
                  key={element.uuid}
                  class={doubtful$.getValue().has(element.uuid) ? 'tavrik-field-mapping__doubtful' : undefined}
                >
                  <td>
                    <FieldName element={element} />
                  </td>
                  <td>
                    <Select
                      label={element.name}
                      value={map[element.uuid] ?? null}
                      options={[
                        { value: null, title: text('MOVE_ENTRIES.STAYS_BEHIND') },
                        ...targetListElements
                          .filter(target => canTakeValuesOf(target, element))
                          .map(({ uuid, name }) => ({ value: uuid, title: name })),
                      ]}
                      onChange={target => map$.setValue({ ...peek(map$), [element.uuid]: target })}
                    />
                  </td>
                </tr>
              ))}
            </tbody>
          </table>
          {warning}
        </>
      )
    },
)

function FieldName({ element }: { element: ListElement }) {
  const icon = iconOf(fieldViewOf(element).iconClassNames)
  return (
    <span class="tavrik-field-mapping__name">
      {icon && <Icon name={icon} />}
      <span class="ui-truncate" dir="auto">
        {element.name}
      </span>
    </span>
  )
}

declare module '#client/ui' {
  interface Dialogs {
    MoveEntriesDialog: typeof MoveEntriesDialog
  }
}
