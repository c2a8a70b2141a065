/**
 * Whose rights a copied field goes on with. It shows nobody more than its original: where that one has lost its rights, or
 * whoever copies may not read the same, the copy waits until somebody lets it go on with theirs.
 */
import { omit } from 'es-toolkit'
import type { ListElement } from '#contract/lists'
import { hasFormula } from '#shared/elements/elements'
import { findGap, readFormula } from '../elements/formulas'
import { actingFor } from './lent'
import { mayAuthorRefer, mayReferTo } from './referring'
import { findRight, listTarget, type ReadContext, type WriteContext } from './rights'

/** The author of the original where they can open the copy, too. Else no copied folder would have totals. */
function findAuthorId(
  { database, caller }: WriteContext,
  { id, listId }: ListElement,
  authorId: number | undefined,
  isOpenTo: (author: ReadContext) => boolean,
): number | undefined {
  const author = { database, caller: actingFor(database, authorId, 'elementId', id) }
  return findRight(author, listTarget(listId)) && isOpenTo(author) ? authorId : caller.user?.id
}

function findFormulaAuthorId(writing: WriteContext, original: ListElement, copy: ListElement): number | undefined {
  const { database } = writing
  const formula = readFormula(database, original)
  if (findGap(database, formula) || findGap(database, formula, writing)) return undefined
  const copied = readFormula(database, copy)
  return findAuthorId(writing, copy, formula.userId, author => !findGap(database, copied, author))
}

function findReferringId(writing: WriteContext, original: ListElement, copy: ListElement): number | undefined {
  const [from, to] = [original, copy].map(({ elementData }) => elementData?.childList?.id)
  if (!from || !to || !mayAuthorRefer(writing.database, original) || !mayReferTo(writing, from)) return undefined
  return findAuthorId(writing, copy, original.elementData?.userId, author => mayReferTo(author, to))
}

/** What the copy holds of its author. It is there already, and names what it is to read. */
export function signCopy(
  writing: WriteContext,
  original: ListElement,
  copy: ListElement,
): Pick<Partial<ListElement>, 'formulaData' | 'elementData'> {
  const { formulaData, elementData } = copy
  return {
    ...(hasFormula(copy) && {
      formulaData: {
        ...omit(formulaData as object, ['gap' as never]),
        userId: findFormulaAuthorId(writing, original, copy),
      },
    }),
    ...(elementData?.childList && {
      elementData: { ...elementData, userId: findReferringId(writing, original, copy) },
    }),
  }
}
