/**
 * The colours and pictures behind the screens: the platform's own, and those that people bring for themselves or for a
 * list.
 */
import { commands, integer, loaders, requests, resources, string, type } from '#contract/define'
import { byId, isAmong, optionalFlag } from '#contract/place-values'
import {
  type BackgroundResourceRole,
  type BackgroundRole,
  type BackgroundStyle,
  type BackgroundTheme,
  type BackgroundType,
  backgroundStyles,
  backgroundThemes,
} from '#shared/constants/data-model/backgrounds'

export interface Background {
  id: number
  type: BackgroundType
  style: BackgroundStyle
  theme: BackgroundTheme
  colorHex: string | null
  /** The short id of its picture, and of a smaller one to choose it by. */
  fileId: string | null
  previewFileShortId: string | null
  role: BackgroundRole | null
  resourceRole: BackgroundResourceRole | null
  /** Whose it is; the platform's have neither. */
  userId: number | null
  listId: number | null
}

export const backgroundResources = resources({ BACKGROUND: byId })

const looks = {
  style: { type: ['number', 'absent'], customCheck: isAmong(backgroundStyles) },
  theme: { type: ['number', 'absent'], customCheck: isAmong(backgroundThemes) },
} as const
const answer = type<Background>()

export const backgroundRequests = requests({
  /** The platform's own. */
  'GET backgrounds': { isOpenToGuests: true, answer: type<Background[]>() },
  'GET backgrounds/:backgroundId': { isOpenToGuests: true, answer },
  /** The platform's, then the person's or the list's. */
  'GET backgrounds/users/me': { answer: type<Background[]>() },
  'GET backgrounds/lists/:listAllId': { answer: type<Background[]>() },
  /** `fileId` is the short id of a picture that the person has uploaded. */
  'POST backgrounds/users/:userId': { body: { fileId: string, ...looks }, answer },
  'POST backgrounds/lists/:listAllId': { body: { fileId: string, ...looks }, answer },
  'PUT backgrounds/:backgroundId': { body: { id: { type: ['number', 'absent'] }, ...looks }, answer },
  'DELETE backgrounds/:backgroundId': { answer: type<null>() },
})

export const backgroundLoaders = loaders({
  BACKGROUNDS: {
    loadForMe: { result: type<Background[]>() },
    loadForList: { identifiers: byId, result: type<Background[]>() },
  },
})

export const backgroundCommands = commands({
  /** Nothing while this device has never reached the server. */
  getDefaultBackground: { params: { dark: optionalFlag }, result: type<Background | undefined>() },
  getBackground: { params: { backgroundId: integer }, result: type<Background>() },
})

declare module '#contract/define' {
  interface Resources {
    BACKGROUNDS: readonly Background[]
    BACKGROUND: Background
  }
  interface ResourceIdentifiers extends BackgroundResources {}
  interface Requests extends BackgroundRequests {}
  interface Commands extends BackgroundCommands {}
  interface LoaderAreas {
    backgrounds: typeof backgroundLoaders
  }
}
type BackgroundResources = typeof backgroundResources
type BackgroundRequests = typeof backgroundRequests
type BackgroundCommands = typeof backgroundCommands
