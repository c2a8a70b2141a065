/**
 * The page starts in three steps. The entrance is all that the account screens need. Home, with the frame around every
 * screen, comes before any other screen opens; only a guest's form does with less. The areas follow once home can be used,
 * or as soon as another screen, a dialog or a lazy module needs them: so nothing has to be declared lazy, only what home
 * needs is named.
 */
import {
  type Application,
  afterContent,
  type Module,
  type Observable,
  ObservableValue,
  onMissingText,
  peek,
} from '#client/core'
import type { openStore } from '#client/store'
import type { LateAnswers } from '../configuration/app-config'
import { loadMoreWordings } from '../language/wordings'
import { found } from '../modules'

export interface Areas {
  isHomeThere$: Observable<boolean>
  /** Something else than an account screen can be shown. */
  isBeyondEntrance$: Observable<boolean>
  /** With the services of all areas. Whoever only waits for them loads nothing early. */
  isAllThere$: Observable<boolean>
  /** For a guest's form. Nothing where it is there, as with the next two. */
  addForm(): Promise<void> | undefined
  addHome(): Promise<void> | undefined
  /** Everything else too. */
  add(): Promise<void> | undefined
  /** For what may need any of them, such as a dialog. The account screens go without. */
  addAfterHome(): Promise<void> | undefined
}

declare module '#client/core' {
  interface Services {
    Areas: Areas
  }
}

export const fetchForm = () => import('./form-files')
export const fetchHome = () => import('./home-files')
export const fetchAreas = () => import('./area-files')

export function makeAreas(
  application: Application,
  { store, addAccessors }: Awaited<ReturnType<typeof openStore>>,
  { addUsualAnswers }: LateAnswers,
  /** Or on a form. Home needs them for its dashboard alone. */
  { isAtHome }: { isAtHome: boolean },
): Areas {
  const added = new Set<Module>(found.modules)
  function addModules(modules: readonly Module[]): void {
    const fresh = modules.filter(module => !added.has(module))
    for (const module of fresh) added.add(module)
    application.add(fresh)
  }

  const prepareForChanges = () => store.prepareForChanges().catch(() => {})
  const isBeyondEntrance$ = ObservableValue(false)
  const form = step(async () => {
    const { modules, accessors } = await fetchForm()
    addAccessors(accessors)
    addModules(modules)
    isBeyondEntrance$.setValue(true)
  })
  const home = step(async () => {
    const [{ modules, addHomeIcons }, { accessors }] = await Promise.all([
      fetchHome(),
      fetchForm(),
      loadMoreWordings('home'),
    ])
    addAccessors(accessors)
    addHomeIcons()
    addModules(modules)
    isBeyondEntrance$.setValue(true)
  })
  const areas = step(async () => {
    const [{ modules, accessors, addAreaIcons, answersOfAreas }] = await Promise.all([
      fetchAreas(),
      loadMoreWordings('areas'),
      home.add(),
      // The first change on another screen may come when there is no connection any more.
      isAtHome || prepareForChanges(),
    ])
    addAccessors(accessors)
    addAreaIcons()
    addUsualAnswers(answersOfAreas)
    addModules(modules)
    if (isAtHome) afterContent(application.get('PageScope'), prepareForChanges)
  })
  const addAfterHome = () => (peek(isBeyondEntrance$) ? areas.add() : undefined)
  // A text that is shown before its area has come brings them all.
  onMissingText(() => addAfterHome()?.catch(() => {}))
  return {
    isHomeThere$: home.isThere$,
    isBeyondEntrance$: isBeyondEntrance$.readOnly(),
    isAllThere$: areas.isThere$,
    addForm: form.add,
    addHome: home.add,
    add: areas.add,
    addAfterHome,
  }
}

/** Runs once. One that failed runs again when it is asked for. */
function step(run: () => Promise<void>) {
  const isThere$ = ObservableValue(false)
  let running: Promise<void> | undefined
  async function start(): Promise<void> {
    try {
      await run()
      isThere$.setValue(true)
    } catch (error) {
      running = undefined
      throw error
    }
  }
  return {
    isThere$: isThere$.readOnly(),
    add(): Promise<void> | undefined {
      running ??= start()
      return peek(isThere$) ? undefined : running
    },
  }
}
