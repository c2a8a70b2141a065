import { mapValues } from 'es-toolkit'
import type { FunctionComponent } from 'preact'
import { component, load, noteLoading, type Observable, peek } from '#client/core'
import { Loaded } from '#client/ui'
import type { ElementName, PropsOf } from './elements'
import { findElement } from './find-element'

interface DynamicComponentProps<Name extends ElementName> {
  /** What was asked for; the product may show something else in its place, or nothing. */
  component: Name
  attributes?: PropsOf<Name>
  /** Each change decides anew. */
  rerenderOnChange$?: Observable<unknown>
  /** A part of the frame that nobody misses: where it can't be fetched there is a gap instead of an error. */
  isDecoration?: boolean
}

/** Shows a component by its name. Where none has the name there is a gap; one that can't be fetched says so, with a way to try again. */
export const DynamicComponent = component<DynamicComponentProps<ElementName>>(
  'tavrik-dynamic-component',
  (props, scope) => {
    const { component$, attributes$, rerenderOnChange$, isDecoration$ } = props
    const { getComponent } = scope.service('appConfig')
    const life = scope.child('loading')
    if (!peek(isDecoration$)) noteLoading(life)

    async function choose(): Promise<FunctionComponent<object> | undefined> {
      const name = await getComponent(peek(component$), mapValues(peek(attributes$) ?? {}, present))
      return (name && (await findElement(scope, name)?.())) || undefined
    }
    const chosen = load(scope, () =>
      choose().catch(error => {
        console.error(`${peek(component$)} could not be shown`, error)
        throw error
      }),
    )
    const { state$ } = chosen
    void chosen.whenSettled().then(() => life.end())
    // What is shown stays until something else is chosen.
    scope.own(rerenderOnChange$.onChange(() => void chosen.reload()))

    let hasTried = false
    function tryAgain(): void {
      // A file that an update has taken away comes with a new page only.
      if (hasTried && peek(chosen.failure$)?.key === 'UNKNOWN_ERROR') location.reload()
      else void chosen.reload()
      hasTried = true
    }

    return () => {
      const state = state$.getValue()
      if (state.at === 'loading') return null
      if (state.at === 'failed') {
        return (
          !isDecoration$.getValue() && (
            <Loaded of={{ state$, reload: tryAgain, setValue: () => {} }}>{() => null}</Loaded>
          )
        )
      }
      const Chosen = state.value
      return Chosen ? <Chosen {...attributes$.getValue()} /> : null
    }
  },
) as <Name extends ElementName>(props: DynamicComponentProps<Name>) => ReturnType<FunctionComponent>

const present = (value: unknown): unknown => (isObservable(value) ? peek(value) : value)
const isObservable = (value: unknown): value is Observable<unknown> =>
  typeof value === 'object' && value !== null && 'getValue' in value
