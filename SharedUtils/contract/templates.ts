/** Lists and workspaces that everybody may begin with. They are published, so that one can look around in them first. */
import { requests, type } from '#contract/define'

/** The small views that a template's cover can show. */
export type TemplateCover = 'board' | 'table' | 'list' | 'timeline' | 'calendar' | 'chart'

export interface TemplateCategory {
  /** Stands in addresses. */
  id: number
  uuid: string
  title: string
  /** Files of the list `listId`; the first is the category's picture. Without one it has the icon below. */
  icon: readonly number[]
  listId: number | null
  iconClassNames: string
  templateUUIDReferences: readonly string[]
}

interface PublishedList {
  id: number
  shortId: string
  name: string
  isPublic: boolean
}
export interface Template {
  /** Stands in addresses. */
  id: number
  uuid: string
  name: string
  description: string
  categoryUUIDReferences: readonly string[]
  cover: TemplateCover
  /** A name of the palette. */
  color: string
  /** A template is one list, or all lists of a workspace. */
  listToClone?: PublishedList
  workspaceToClone?: { id: number; lists: readonly PublishedList[] }
}

export const templateRequests = requests({
  'GET templates': {
    isOpenToGuests: true,
    /** Those that there are in this language, else the English ones. */
    query: { language: { type: ['string', 'absent'], max: 35 } },
    answer: type<{
      templates: readonly Template[]
      categoryDetails: readonly TemplateCategory[]
      /** For whoever runs the server: what could not be made, and why. */
      templateErrors?: readonly string[]
    }>(),
  },
})

declare module '#contract/define' {
  interface Requests extends TemplateRequests {}
}
type TemplateRequests = typeof templateRequests
