/**
 * `BackgroundsService`: which background lies behind the screens, and which theme goes with it. An open list with one
 * of its own decides, else what the person has chosen for this kind of device.
 * Always true: light and dark follow a choice at once, also where no background can be fetched.
 */
import {
  hasAnswer,
  ifRefused,
  keepTrying,
  type Needs,
  type Observable,
  ObservableValue,
  peek,
  Scope,
  tavrikIsOnMobile,
  tavrikIsOnMobilePhone,
  tavrikIsOnTablet,
} from '#client/core'
import type { Background } from '#contract/backgrounds'
import type { BodyOf } from '#contract/define'
import { type BackgroundTheme, backgroundStyles, backgroundTypes } from '#shared/constants/data-model/backgrounds'
import { TavrikError } from '#shared/errors/errors'
import {
  type BackgroundSettings,
  getThemeFromSettings,
  isDarkBackground,
  mergeBackgroundWithSettings,
  withoutTransparency,
} from './looks'

type NewBackground = BodyOf<'POST backgrounds/users/:userId'>

export interface BackgroundsService {
  /** Null until the person is known. */
  activeBackground$: Observable<Background | null>
  isActiveBackgroundDark(): boolean
  /** The device asks for dark colours. */
  isDarkMode(): boolean
  areTransparentThemesSupported(): boolean
  /** What the person, or a guest, has chosen for this kind of device. */
  settings$: Observable<BackgroundSettings>
  /** That of the list that is open; null where it has none, or none is open. */
  showListBackground(backgroundId: number | null): void
  /** What is left out stays. */
  updateUserBackgroundSettings(settings: BackgroundSettings): Promise<unknown>
  updateBackground(changes: BodyOf<'PUT backgrounds/:backgroundId'> & { id: number }): Promise<Background>
  deleteBackground(background: Pick<Background, 'id'>): Promise<null>
  createUserBackground(given: { background: NewBackground }): Promise<Background>
  createListBackground(given: { listId: number; background: NewBackground }): Promise<Background>
  /** Shows it at once, until something else decides. */
  previewAdminBackground(background: Background): void
}

declare module '#client/core' {
  interface Services {
    BackgroundsService: BackgroundsService
  }
}
declare module '#client/shell' {
  interface Hooks {
    'BackgroundsService.transparentByDefault': () => boolean
  }
}

const deviceType = tavrikIsOnTablet ? 'tablet' : tavrikIsOnMobile ? 'mobile' : 'desktop'
const settingsKey = `${deviceType}Background`

/** The desk in the colour of its theme. */
const bareDesk = (theme: BackgroundTheme): Background => ({
  id: 0,
  type: backgroundTypes.ADMIN_COLOR,
  style: backgroundStyles.COVER,
  theme,
  colorHex: null,
  fileId: null,
  previewFileShortId: null,
  role: null,
  resourceRole: null,
  userId: null,
  listId: null,
})

export const backgroundsNeeds = ['AuthenticationService', 'TavrikStore', 'HttpService', 'appConfig'] as const

export function makeBackgroundsService(needed: Needs<(typeof backgroundsNeeds)[number]>): BackgroundsService {
  const { AuthenticationService: authentication, TavrikStore, HttpService, appConfig } = needed
  const scope = new Scope('backgrounds')
  const canBeTransparent =
    !tavrikIsOnMobilePhone && CSS.supports('(backdrop-filter: blur(1px)) or (-webkit-backdrop-filter: blur(1px))')
  const isTransparentByDefault = appConfig.getInContext('BackgroundsService.transparentByDefault') ?? false

  const darkDevice = matchMedia('(prefers-color-scheme: dark)')
  const isDarkMode$ = ObservableValue(darkDevice.matches)
  scope.listen(darkDevice, 'change', () => isDarkMode$.setValue(darkDevice.matches))

  const active$ = ObservableValue.withOptions<Background | null>(null, { distinctUntilChanged: true })
  const show = (background: Background) =>
    active$.setValue(canBeTransparent ? background : withoutTransparency(background))
  const settings$ = scope.DistinctObservableValue<BackgroundSettings>(
    () =>
      Reflect.get(authentication.getUserSettings(), settingsKey) ?? {
        backgroundId: Reflect.get(authentication.currentUser ?? {}, 'backgroundId') ?? null,
      },
  )
  const ofList$ = ObservableValue<number | null>(null)
  /**
   * As the server answered a change that was made here; null for one that was deleted. The store hears of that later.
   */
  const changed = new Map<number, Background | null>()
  let latest = 0

  async function load(backgroundId: number): Promise<Background> {
    const known = changed.get(backgroundId)
    if (known === null) throw new TavrikError('NOT_FOUND')
    return known ?? TavrikStore.getBackground({ backgroundId })
  }

  function updateUserBackgroundSettings(given: BackgroundSettings, { failSilently = false } = {}): Promise<unknown> {
    const { backgroundId, dark, transparent } = { ...peek(settings$), ...given }
    const settings = { deviceType, backgroundId, dark, transparent }
    if (authentication.isGuest()) return authentication.updateUserSettings({ [settingsKey]: settings })
    return TavrikStore.dispatch(TavrikStore.currentUser().updateBackground(settings), {
      addToUndoStack: false,
      failSilently,
    })
  }

  async function findChosen(settings: BackgroundSettings): Promise<Background | undefined> {
    if (!settings.backgroundId) return undefined
    try {
      return mergeBackgroundWithSettings(await load(settings.backgroundId), settings, isTransparentByDefault)
    } catch (error) {
      if (!hasAnswer(TavrikError.from(error))) throw error
      const isGone = TavrikError.from(error).key === 'NOT_FOUND' && settings === peek(settings$)
      if (isGone) await updateUserBackgroundSettings({ backgroundId: null }, { failSilently: true })
      return undefined
    }
  }

  async function update(): Promise<void> {
    const run = ++latest
    const settings = peek(settings$)
    const ofList = peek(ofList$)
    const own = (ofList && (await load(ofList).catch(ifRefused(undefined)))) || (await findChosen(settings))
    if (run !== latest) return
    if (own) return show(own)
    const dark = settings.dark ?? peek(isDarkMode$)
    const theme = getThemeFromSettings({ dark, transparent: settings.transparent ?? isTransparentByDefault })
    show(bareDesk(theme))
    const usual = await TavrikStore.getDefaultBackground({ dark })
    if (usual && run === latest)
      show(mergeBackgroundWithSettings(usual, { dark, transparent: settings.transparent }, isTransparentByDefault))
  }
  const refresh = keepTrying(TavrikStore, update)
  void authentication
    .requestCurrentUser()
    .then(() => ObservableValue.stream([settings$, ofList$, isDarkMode$], refresh))

  return {
    activeBackground$: active$.readOnly(),
    isActiveBackgroundDark: () =>
      isDarkBackground(active$.getValue() ?? bareDesk(getThemeFromSettings({ dark: isDarkMode$.getValue() }))),
    isDarkMode: () => isDarkMode$.getValue(),
    areTransparentThemesSupported: () => canBeTransparent,
    settings$,
    showListBackground: backgroundId => ofList$.setValue(backgroundId),
    updateUserBackgroundSettings,
    async updateBackground(changes) {
      const background = await HttpService.ask('PUT backgrounds/:backgroundId', changes, { backgroundId: changes.id })
      changed.set(background.id, background)
      refresh()
      return background
    },
    async deleteBackground({ id }) {
      await HttpService.ask('DELETE backgrounds/:backgroundId', { backgroundId: id })
      changed.set(id, null)
      refresh()
      return null
    },
    createUserBackground: ({ background }) =>
      HttpService.ask('POST backgrounds/users/:userId', background, { userId: authentication.getCurrentUserId() ?? 0 }),
    createListBackground: ({ listId, background }) =>
      HttpService.ask('POST backgrounds/lists/:listAllId', background, { listAllId: listId }),
    previewAdminBackground: show,
  }
}
