import type { ComponentChildren } from 'preact'
import { component, ObservableValue } from '#client/core'

interface EmbeddedProps<T> {
  ask: () => Promise<T>
  link: ComponentChildren
  children: (value: T) => ComponentChildren
}

/** Shows the link until the content has come. What can't be loaded, such as without a right, stays a link. */
export const Embedded = component<EmbeddedProps<unknown>>('tavrikEmbedded', ({ ask, link$, children }, scope) => {
  const value$ = ObservableValue<{ value: unknown } | undefined>(undefined)
  ask().then(
    value => scope.isEnded || value$.setValue({ value }),
    () => {},
  )
  return () => {
    const loaded = value$.getValue()
    return loaded ? children(loaded.value) : link$.getValue()
  }
}) as unknown as <T>(props: EmbeddedProps<T>) => ComponentChildren
