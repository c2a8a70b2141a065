/** How entries are ordered, nested and shown where a list says nothing else. */

/**
 * An entry between two others takes the mean of their places, one at an end lies a step beyond, the first one at the
 * start.
 */
export const listEntryReorderConfig = { step: 1e-6, defaultStart: 1, maxLength: 50 } as const

/** The digits of one segment of a subentry path. */
export const baseLengthOfHierarchyValue = 8

/** The icon of a list that has none of its own. */
export const defaultListIconClassNames = 'ti ti-collection-two-ios'

/** Ends a shortened text. One character, not three full stops. */
export const textEllipsis = '…'
