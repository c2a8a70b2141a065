/**
 * The page starts in two steps. The entrance is all that the account screens need. The areas, with their modules,
 * accessors,
 * texts and icons, come before any other screen opens: so nothing but the entrance has to know of the two.
 */
import { type Application, type Observable, ObservableValue } from '#client/core'
import type { openStore } from '#client/store'
import type { LateAnswers } from '../configuration/app-config'
import { loadAreaWordings } from '../language/wordings'
import { found } from '../modules'

export interface Areas {
  areThere$: Observable<boolean>
  /** Nothing where they are there. */
  add(): Promise<void> | undefined
}

declare module '#client/core' {
  interface Services {
    Areas: Areas
  }
}

export const fetchAreas = () => import('./area-files')

export function makeAreas(
  application: Application,
  { setAccessors }: Awaited<ReturnType<typeof openStore>>,
  { addUsualAnswers }: LateAnswers,
): Areas {
  const areThere$ = ObservableValue(false)
  let adding: Promise<void> | undefined

  async function add(): Promise<void> {
    const [{ modules, areaAccessors, addAreaIcons, answersOfAreas }] = await Promise.all([
      fetchAreas(),
      loadAreaWordings(),
    ])
    setAccessors(areaAccessors)
    addAreaIcons()
    addUsualAnswers(answersOfAreas)
    application.add(modules.filter(module => !found.modules.includes(module)))
    areThere$.setValue(true)
  }

  return {
    areThere$: areThere$.readOnly(),
    add() {
      adding ??= add()
      return areThere$.getValue() ? undefined : adding
    },
  }
}
