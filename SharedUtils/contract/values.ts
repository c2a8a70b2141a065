/** Descriptions of values that many areas have. */
export const isName = (name?: string) => name === undefined || name.trim() !== ''
export const name = { type: 'string', customCheck: isName } as const
export const optionalText = { type: ['string', 'null', 'absent'] } as const
export const optionalObject = { type: ['object', 'null', 'absent'] } as const
