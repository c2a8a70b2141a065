/** What somebody sees in spite of restrictions, and what fails because of them. Whoever sets them is to know it beforehand. */
import { uniq } from 'es-toolkit'
import type { Access } from '#contract/accesses'
import type { List, ListElement } from '#contract/lists'
import type { ListView } from '#contract/views'
import { elementRestrictionModes } from '#shared/constants/data-model/access'
import { elementcategoriesById } from '#shared/elements/element-categories'
import { isElementStage } from '#shared/elements/elements'
import { typeNameOf } from '#shared/entries/rules'
import { findTellingElements } from '#shared/expressions/formulas'
import { getAllFilterTerms } from '#shared/filters/filter-tree'
import { elementsOf, readPages } from '#shared/forms/pages'
import { findRole } from '#shared/people/roles'
import { viewTypes } from '#shared/views/view-types'
import { isRestricted, type Restrictions } from './restrictions'

export interface RestrictedList {
  list: Pick<List, 'id' | 'name'>
  /** The fields that are not archived. */
  present: readonly ListElement[]
  /** Its fields and those of all lists that are linked with it. */
  linked: readonly ListElement[]
  views: readonly ListView[]
  /** The other ones. */
  accesses: readonly Access[]
}

export interface SideEffects {
  /** Fields that offer all of their labels, also those of entries that are hidden. */
  openLabels: ListElement[]
  /** Formulas, be it of other lists, that work with hidden fields. People may mean to show them. */
  tellingFormulas: ListElement[]
  /** Views with texts that belong to no entry: they are read whole. */
  openTexts: ListView[]
  /** Who makes a link, or gets its password, has what it shows: also when they see less themselves from now on. */
  openLinks: { name: string }[]
  /** Hidden fields that forms ask for: nobody can fill them in. */
  lostQuestions: ListElement[]
  /** The ids of archived fields with a condition: no entry meets it. */
  lostConditions: number[]
}

export const isStatic = ({ elementcategory }: ListElement): boolean =>
  elementcategoriesById[elementcategory]?.isStatic === true
/** Everybody sees the title, and who changed what when. */
export const isAlwaysSeen = (element: ListElement): boolean => Boolean(element.isPrimary) || isStatic(element)

interface WrittenSettings {
  /** The first page of a wiki. */
  mainTextData?: { text?: string } | null
  /** Of a dashboard, with its notes among them. */
  widgets?: readonly { settings?: { text?: unknown } | null }[] | null
}
function holdsText({ settings }: ListView): boolean {
  const { mainTextData, widgets } = (settings ?? {}) as WrittenSettings
  const texts = [mainTextData?.text, ...(widgets ?? []).map(widget => widget.settings?.text)]
  return texts.some(written => typeof written === 'string' && written.trim() !== '')
}

/** An import makes labels of customers and phone numbers, and a field offers all that it has. */
const offersLabels = (element: ListElement): boolean =>
  typeNameOf(element) === 'Categories' &&
  !isElementStage(element) &&
  element.elementData?.predefinedCategories?.some(({ deprecated_at }) => !deprecated_at) === true

export function findSideEffects(
  { entryRestrictions, elementRestrictions }: Restrictions,
  roleId: string,
  { list, present, linked, views, accesses }: RestrictedList,
): SideEffects {
  const isHidden = (element: ListElement) =>
    !isAlwaysSeen(element) &&
    elementRestrictions?.elementIds?.includes(element.id) ===
      (elementRestrictions?.mode === elementRestrictionModes.DENY_LIST)
  const publicViews = views.filter(({ isPublic }) => isPublic)
  const mayAnswer = findRole(roleId)?.permissions.includes('createListEntries')
  const findAsked = () =>
    publicViews
      .filter(({ type }) => type === viewTypes.FORM)
      .flatMap(({ settings }) => elementsOf(readPages({ settings, list, listElements: present }, word => word)))
  const hiddenIds = new Set(present.filter(isHidden).map(({ uuid }) => uuid))
  const conditions = getAllFilterTerms(entryRestrictions?.filter).flatMap(({ elementId }) =>
    typeof elementId === 'number' ? [elementId] : [],
  )
  return {
    openLabels: entryRestrictions ? present.filter(element => offersLabels(element) && !isHidden(element)) : [],
    tellingFormulas: elementRestrictions ? findTellingElements(hiddenIds, linked) : [],
    openTexts: entryRestrictions || elementRestrictions ? publicViews.filter(holdsText) : [],
    openLinks:
      entryRestrictions || elementRestrictions
        ? accesses.flatMap(access =>
            access.provider === 'password' && !isRestricted(access) ? { name: access.providerData?.name ?? '' } : [],
          )
        : [],
    lostQuestions: mayAnswer && elementRestrictions ? uniq(findAsked().filter(isHidden)) : [],
    lostConditions: uniq(conditions).filter(elementId => !present.some(({ id }) => id === elementId)),
  }
}
