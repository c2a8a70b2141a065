import type { FunctionComponent } from 'preact'
import { component, peek } from '#client/core'
import { Loaded, load } from '#client/ui'
import type { LazyComponent } from './field-view'

// biome-ignore lint/suspicious/noExplicitAny: whatever its props are
type Any = any

/** What was opened once stands there at once the next time. */
const opened = new Map<LazyComponent<Any>, FunctionComponent<Any>>()

/** Where several stand below each other, they come together: one by one they would push the others down. */
export const openTogether = (all: readonly LazyComponent<Any>[]): Promise<unknown> =>
  Promise.allSettled(all.map(async open => opened.has(open) || opened.set(open, await open())))

interface LaterProps {
  /** In an object, since it is no event's handler. */
  of: { open: LazyComponent<Any> }
  attributes: object
}

/** Shows a component that loads when it is needed. Give it a key where another component may take its place. */
export const ShownLater = component<LaterProps>('tavrikShownLater', ({ of$, attributes$ }, scope) => {
  const { open } = peek(of$)
  const loading = opened.has(open)
    ? undefined
    : load(scope, async () => {
        const Component = await open()
        opened.set(open, Component)
        return { Component }
      })
  return () => {
    const attributes = attributes$.getValue()
    const Present = opened.get(open)
    if (!loading) return Present && <Present {...attributes} />
    return (
      <Loaded of={loading} skeleton={<span class="ui-property__value" />}>
        {({ Component }) => <Component {...attributes} />}
      </Loaded>
    )
  }
})
