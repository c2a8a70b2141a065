import { pick } from 'es-toolkit'
import { checked } from '#contract/check'
import { filterKeys, type ListFilter } from '#contract/filters'
import { optionalText } from '#contract/values'
import { isFilterTree } from '#shared/filters/check-tree'

const described = {
  name: { type: ['string', 'absent'] },
  description: optionalText,
  isPublic: { type: ['boolean', 'absent'] },
  filterTree: { type: ['object', 'absent'], customCheck: (tree?: object) => tree === undefined || isFilterTree(tree) },
} as const

/** What people decide of a filter, out of its whole written form. */
export const readFilterValues = (given: Partial<ListFilter> | undefined): Partial<ListFilter> =>
  checked(pick(given ?? {}, filterKeys), described)
