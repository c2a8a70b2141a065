/**
 * `VirtualElementsService`: the fields that the user's lists have in common, with the stages and labels of all of them.
 * They follow the lists.
 */
import { throttle } from 'es-toolkit'
import { load, type Needs, ObservableValue } from '#client/core'
import type { FilterTree } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { isCategoryDone, isCategoryTodo } from '#shared/tasks/tasks'
import { normalizeViewSettings, normalizeVirtualElementKey } from '#shared/views/former-keys'
import {
  concretizeCategoryKeys,
  concretizeFilterTree,
  concretizeVirtualElement,
  gatherStages,
  gatherTags,
  isVirtualElement,
  makeVirtualElements,
  type VirtualElement,
  virtualizeCategoryIds,
} from './virtual-elements'

export type VirtualElementsService = ReturnType<typeof makeVirtualElementsService>

declare module '#client/core' {
  interface Services {
    VirtualElementsService: VirtualElementsService
  }
}

interface InList {
  list?: List
  listElements: readonly ListElement[]
}
interface OfField {
  list?: List
  listElement: ListElement
  virtualElement: VirtualElement
}

/** In milliseconds: changes that come together are answered together. */
const pace = 500

export const virtualElementsNeeds = [
  'TavrikStore',
  'ApplicationEventBus',
  'TavrikLanguageService',
  'appConfig',
  'PageScope',
] as const

export function makeVirtualElementsService(needed: Needs<(typeof virtualElementsNeeds)[number]>) {
  const { TavrikStore, ApplicationEventBus, TavrikLanguageService, appConfig, PageScope } = needed
  type Categories = Awaited<
    ReturnType<ReturnType<typeof TavrikStore.globalEntries>['loadCategoriesByElementResourceRole']>
  >
  const categories$ = ObservableValue<Categories | null>(null)
  const initialLoadDone$ = ObservableValue(false)

  const readCategories = async () =>
    categories$.setValue(await TavrikStore.globalEntries().loadCategoriesByElementResourceRole())
  const { reload, whenSettled } = load(PageScope, [], readCategories, TavrikStore)
  /** What there was stays when a later load fails. */
  const reloadSoon = throttle(reload, pace)
  PageScope.own(reloadSoon.cancel)

  void Promise.all([whenSettled(), TavrikLanguageService.isReady()]).then(() => initialLoadDone$.setValue(true))

  const hasCategories = ({ elementcategory, resourceRole }: ListElement) =>
    elementcategory === elementcategoriesByName.Categories.id && Boolean(resourceRole)
  const onElements = (elements: readonly ListElement[]) => elements.some(hasCategories) && reloadSoon()
  PageScope.own(ApplicationEventBus.on('tavrik-list-elements-added', onElements))
  PageScope.own(ApplicationEventBus.on('tavrik-list-elements-changed', onElements))
  PageScope.own(ApplicationEventBus.on('tavrik-list-elements-removed', onElements))
  PageScope.own(
    TavrikStore.onListSynchronizationChanged(({ synchronization }) => {
      if (synchronization?.wasSynchronizedAtLeastOnce !== false) reloadSoon()
    }),
  )

  const virtualElements$ = PageScope.ComputedObservableValue((): readonly VirtualElement[] | null => {
    if (!initialLoadDone$.getValue()) return null
    const categories = categories$.getValue()
    return makeVirtualElements({
      stages: categories ? gatherStages(categories.stage) : [],
      tags: categories ? gatherTags(categories.tags) : [],
      supportsTaskLists: appConfig.get('supportsTaskLists'),
      supportsProjects: appConfig.get('supportsProjects'),
    })
  })

  /** A view resolves thousands of entries; each thing that is missing is told once. */
  const told = new Set<number | string>()
  const warnOnce = (message: string) => (missing: number | string) => {
    if (!told.has(missing)) console.warn(message, missing)
    told.add(missing)
  }
  const onUnknownKey = warnOnce('concretizeVirtualCategoryKeys: virtualCategory not found.')
  const onUnknownId = warnOnce('virtualizeConcreteCategoryIds: category not found.')

  return {
    initialLoadDone$: initialLoadDone$.readOnly(),
    /** The store has read fields of lists that it did not know before: their stages and labels join the others. */
    noteNewFields: reloadSoon as () => void,
    /** Null until the lists' categories are known. */
    getVirtualElements: () => virtualElements$.getValue(),
    /** The same for whoever asks outside of a drawing. */
    concretizeVirtualElement: ({ listElements, virtualElement }: InList & { virtualElement: VirtualElement }) =>
      concretizeVirtualElement(virtualElement, listElements),
    concretizeVirtualCategoryKeys: ({
      virtualCategoryKeys,
      virtualElement,
      listElement,
    }: OfField & { virtualCategoryKeys: readonly string[] }) =>
      concretizeCategoryKeys(virtualCategoryKeys, virtualElement, listElement, onUnknownKey),
    virtualizeConcreteCategoryIds: ({
      categoryIds,
      virtualElement,
      listElement,
    }: OfField & { categoryIds: readonly number[] }) =>
      virtualizeCategoryIds(categoryIds, virtualElement, listElement, onUnknownId),
    concretizeVirtualFilterTree: ({
      virtualFilterTree,
      virtualElements,
      listElements,
    }: InList & {
      virtualFilterTree: FilterTree | null | undefined
      virtualElements: readonly VirtualElement[]
    }): FilterTree =>
      concretizeFilterTree(virtualFilterTree, { virtualElements, listElements, onUnknown: onUnknownKey }),
    normalizeViewSettings,
    normalizeVirtualElementKey,
    isVirtualElement,
    /** Sorting by stage says nothing as long as there are only open and done tasks. */
    offerToOrderByVirtualElement: ({ resourceRole, elementData }: VirtualElement): boolean =>
      resourceRole !== 'stage' ||
      (elementData?.predefinedCategories ?? []).some(
        category => !isCategoryTodo(category) && !isCategoryDone(category),
      ),
  }
}
