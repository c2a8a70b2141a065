/** How much room the app has, for whatever shows more in a large window than in a small one. */
import { type Needs, type Observable, ObservableValue } from '#client/core'

export interface DimensionsService {
  /** In pixels. */
  readonly app$: Observable<{ width: number; height: number }>
}

declare module '#client/core' {
  interface Services {
    DimensionsService: DimensionsService
  }
}

export function makeDimensionsService({ ApplicationEventBus }: Needs<'ApplicationEventBus'>): DimensionsService {
  const measure = () => ({ width: innerWidth, height: innerHeight })
  const app$ = ObservableValue.withOptions(measure(), { distinctUntilChanged: true })
  ApplicationEventBus.on('tavrik-resize', () => app$.setValue(measure()))
  return { app$: app$.readOnly() }
}
