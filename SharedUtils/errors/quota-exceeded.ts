/** The names under which browsers report a full storage. */
const names = ['QuotaExceededError', 'QUOTA_EXCEEDED_ERR', 'NS_ERROR_DOM_QUOTA_REACHED']

export const isQuotaExceededError = (error: unknown): boolean =>
  names.includes((error as Error | undefined)?.name ?? '')
