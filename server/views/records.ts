import type { ListFilter } from '#contract/filters'
import type { ListView } from '#contract/views'
import { table } from '../core/table'

export const shelfColumns = { objects: ['settings', 'filterTree'], truths: ['isPublic'], hasShortId: true }
export const listViewTable = table<ListView>('listViews', shelfColumns)
export const listFilterTable = table<ListFilter>('listFilters', shelfColumns)
