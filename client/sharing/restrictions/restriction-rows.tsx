/** What somebody does not see of a list: entries by a filter, and single fields. Whoever shows these rows saves them. */
import { sortBy, uniqBy } from 'es-toolkit'
import {
  carryOut,
  component,
  ifRefused,
  joinNames,
  joinSentences,
  type ObservableValue,
  peek,
  text,
} from '#client/core'
import { DefaultListFilter, ListFilter } from '#client/filters'
import { loadLinkedElements, nameWithLists } from '#client/lists'
import { dialogAround, ListRow, ListSection, load, type MenuItems, MenuToggle, multiSelectDialog } from '#client/ui'
import type { Access } from '#contract/accesses'
import type { FilterTree } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { type ElementRestrictionMode, elementRestrictionModes } from '#shared/constants/data-model/access'
import { getAllFilterTerms } from '#shared/filters/filter-tree'
import { findRole } from '#shared/people/roles'
import { findSideEffects, isAlwaysSeen, isStatic } from './find-side-effects'
import { canBeRestricted } from './restrictions'

const { DENY_LIST, ALLOW_LIST } = elementRestrictionModes

/** What somebody may see is compared letter by letter: of Muller and Müller one is meant. */
function buildExactly(filter: ListFilter): FilterTree {
  const tree = filter.buildFilterCriteria() as FilterTree
  for (const term of getAllFilterTerms(tree)) delete term.ignoresAccents
  return tree
}

const nameAll = (records: readonly { name: string }[]): string => joinNames(records.map(({ name }) => name))

interface RestrictionRowsProps {
  list: List
  roleId: string
  /** Absent while it is new. */
  accessUuid?: string
  entryRestrictions$: ObservableValue<Access['entryRestrictions']>
  elementRestrictions$: ObservableValue<Access['elementRestrictions']>
}

export const RestrictionRows = component<RestrictionRowsProps>('tavrikAccessRestrictions', (props, scope) => {
  const { list$, roleId$, accessUuid$, entryRestrictions$, elementRestrictions$ } = props
  const dialogs = scope.service('TavrikUiDialogService')
  const { currentUser$ } = scope.service('AuthenticationService')
  const containerKey = dialogAround(scope)?.containerKey
  const injector = scope.service('Injector')
  const listId = peek(list$).id
  const store = scope.service('TavrikStore')
  const elements = store.elements({ listId })
  const fields = load(scope, async () => {
    // Archived fields come back some day, and are to stay hidden then.
    const [present, archived, linked, views, accesses] = await Promise.all([
      elements.load(),
      elements.loadDeprecated(),
      // Where nobody can say what other lists hold, this one still tells of itself.
      loadLinkedElements(injector, listId).catch(() => elements.load()),
      store.listViews({ listId }).load(),
      store.listAccesses({ listId }).load().catch(ifRefused([])),
    ])
    const all = [...present, ...archived]
    return {
      present,
      linked,
      views,
      accesses: accesses.filter(({ uuid }) => uuid !== peek(accessUuid$)),
      all: sortBy(all, [
        ({ isPrimary }) => !isPrimary,
        element => isStatic(element),
        ({ sortOrder }) => sortOrder ?? 0,
        'id',
      ]),
    }
  })
  const getFields = () => {
    const state = fields.state$.getValue()
    return state.at === 'loaded' ? state.value : undefined
  }

  const sideEffects$ = scope.ComputedObservableValue(() => {
    const fields = getFields()
    const restrictions = {
      entryRestrictions: entryRestrictions$.getValue(),
      elementRestrictions: elementRestrictions$.getValue(),
    }
    return fields && findSideEffects(restrictions, roleId$.getValue(), { list: list$.getValue(), ...fields })
  })

  const nameLostFields = (ids: readonly number[]) =>
    nameAll((getFields()?.all ?? []).filter(({ id }) => ids.includes(id)))
  /** The filter shows none of them: so they are lifted here. */
  function liftLostConditions(): void {
    const { present = [] } = getFields() ?? {}
    const filterTree = peek(entryRestrictions$)?.filter
    const userId = peek(currentUser$)?.id
    const rest = filterTree && ListFilter.deserializeFromJSON({ listId, userId, filterTree }, present)
    entryRestrictions$.setValue(rest?.getTotal() ? { filter: buildExactly(rest) } : null)
  }

  async function chooseEntries(): Promise<void> {
    const listElements = peek(fields.state$).at === 'loaded' ? getFields()?.present : undefined
    if (!listElements) return
    const list = peek(list$)
    const currentUser = peek(currentUser$)
    const filterTree = peek(entryRestrictions$)?.filter
    const filter = filterTree
      ? ListFilter.deserializeFromJSON({ listId: list.id, userId: currentUser?.id, filterTree }, listElements)
      : DefaultListFilter({ currentUser, list })
    const take = (changed: ListFilter) =>
      entryRestrictions$.setValue(changed.getTotal() ? { filter: buildExactly(changed) } : null)
    await dialogs.show(
      'SelectedFilterDialog',
      { list, listElements, filter, onFilterChanged: take, offerToSaveFilter: false },
      { containerKey },
    )
  }

  async function chooseFields(mode: ElementRestrictionMode): Promise<void> {
    const all = getFields()?.all ?? []
    const before = peek(elementRestrictions$)
    const held = new Set(before?.mode === mode ? before.elementIds : [])
    const isChosen = (element: ListElement) => held.has(element.id) || (mode === ALLOW_LIST && isAlwaysSeen(element))
    const chosen = await multiSelectDialog<ListElement>(
      dialogs,
      {
        title: text(mode === DENY_LIST ? 'SHARING.FIELDS_BUT' : 'SHARING.FIELDS_ONLY'),
        options: all,
        initialOptions: all.filter(isChosen),
        allowEmptySelection: true,
        key: 'id',
        displayKey: 'name',
        isOptionDisabled: isAlwaysSeen,
        groupBy: ({ deprecated_at }) => (deprecated_at ? 1 : 0),
        getTitleForGroup: group => (group === '1' ? text('LIST_SETTINGS_DIALOG.TABS.DEPRECATED_ELEMENTS') : null),
      },
      { containerKey },
    ).open()
    // Without a field to hide nothing is hidden.
    const elementIds = chosen.map(({ id }) => id).sort((a, b) => (String(a) < String(b) ? -1 : 1))
    elementRestrictions$.setValue(mode === DENY_LIST && !elementIds.length ? null : { mode, elementIds })
  }

  const getModes = (): MenuItems => {
    const mode = elementRestrictions$.getValue()?.mode
    return [
      { title: text('SHARING.ALL_FIELDS'), isSelected: !mode, onPress: () => elementRestrictions$.setValue(null) },
      {
        title: text('SHARING.FIELDS_BUT'),
        isSelected: mode === DENY_LIST,
        hasMore: true,
        onPress: () => carryOut(chooseFields(DENY_LIST)),
      },
      {
        title: text('SHARING.FIELDS_ONLY'),
        isSelected: mode === ALLOW_LIST,
        hasMore: true,
        onPress: () => carryOut(chooseFields(ALLOW_LIST)),
      },
    ]
  }

  function describeFields(): string {
    const given = elementRestrictions$.getValue()
    if (!given) return text('SHARING.ALL_FIELDS')
    const ids = new Set(given.elementIds)
    const all = getFields()?.all ?? []
    const names = all.filter(element => ids.has(element.id) && !isAlwaysSeen(element)).map(({ name }) => name)
    if (given.mode === DENY_LIST) return text('SHARING.ALL_BUT', { fields: joinNames(names) })
    const title = all.find(({ isPrimary }) => isPrimary)?.name
    return text('SHARING.ONLY', { fields: joinNames([title, ...names]) })
  }

  const readsComments = () => findRole(roleId$.getValue())?.permissions.includes('getListActivities')

  const describeRest = () => {
    const {
      openLabels = [],
      tellingFormulas = [],
      openTexts = [],
      openLinks = [],
      lostQuestions = [],
    } = sideEffects$.getValue() ?? {}
    const formulas = nameWithLists(injector, listId, tellingFormulas)
    return joinSentences([
      elementRestrictions$.getValue() && readsComments() && text('SHARING.COMMENTS_SEEN'),
      // What is kept from somebody by name says nothing of the next field, such as a price.
      elementRestrictions$.getValue()?.mode === DENY_LIST && text('SHARING.LATER_FIELDS_SEEN'),
      openLabels.length > 0 && text('SHARING.ALL_LABELS_SEEN', { fields: nameAll(openLabels) }),
      formulas.length > 0 && text('SHARING.FIELDS_TELL_HIDDEN', { fields: joinNames(formulas) }),
      openTexts.length > 0 && text('SHARING.VIEW_TEXTS_SEEN', { views: nameAll(openTexts) }),
      openLinks.length > 0 && text('SHARING.LINKS_SHOW_ALL', { links: nameAll(openLinks) }),
      // Customers would be the first to notice.
      lostQuestions.length > 0 &&
        text('SHARING.FORM_ASKS_HIDDEN', { fields: nameAll(uniqBy(lostQuestions, ({ name }) => name)) }),
    ])
  }

  return () => {
    const count = getAllFilterTerms(entryRestrictions$.getValue()?.filter).length
    const isPossible = canBeRestricted(roleId$.getValue())
    const isReady = isPossible && getFields() !== undefined
    const lostConditions = sideEffects$.getValue()?.lostConditions ?? []
    return (
      <ListSection
        header={text('SHARING.SEES')}
        footer={isPossible ? describeRest() : text('ACCESS_RESTRICTIONS_NOT_SUPPORTED_FOR_ROLE')}
      >
        <ListRow
          title={text('SHARING.ENTRIES')}
          right={count ? text('FILTER_TERMS_COUNT', { count }) : text('SHARING.ALL_ENTRIES')}
          opens="page"
          isDisabled={!isReady}
          onPress={() => chooseEntries()}
        />
        {lostConditions.length > 0 && (
          <ListRow
            icon="alert-triangle"
            title={text('SHARING.LOST_CONDITION', { field: nameLostFields(lostConditions) })}
            right={text('SHARING.LIFT_CONDITION')}
            onPress={liftLostConditions}
          />
        )}
        <MenuToggle items={getModes} isAtEnd>
          <ListRow
            tag="button"
            title={text('LIST_SETTINGS_DIALOG.TABS.ELEMENTS')}
            right={describeFields()}
            opens="dropdown"
            isDisabled={!isReady}
          />
        </MenuToggle>
      </ListSection>
    )
  }
})
