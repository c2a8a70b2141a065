import { mapValues } from 'es-toolkit'
import type { FunctionComponent } from 'preact'
import { component, noteLoading, type Observable, ObservableValue, peek } from '#client/core'
import { Loaded, type Loading, retryWhenConnected } from '#client/ui'
import { TavrikError } from '#shared/errors/errors'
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
    const state$ = ObservableValue<Loading<FunctionComponent<object> | undefined>>({ at: 'loading' })
    let latest = 0
    let failures = 0

    const life = scope.child('loading')
    if (!peek(isDecoration$)) noteLoading(life)

    async function choose() {
      const question = ++latest
      /** A slow answer must not take the place of a newer one. */
      const take = (state: Loading<FunctionComponent<object> | undefined>) =>
        question === latest && state$.setValue(state)
      try {
        const name = await getComponent(peek(component$), mapValues(peek(attributes$) ?? {}, present))
        take({ at: 'loaded', value: name ? await findElement(scope, name)?.() : undefined })
      } catch (error) {
        console.error(`${peek(component$)} could not be shown`, error)
        take({ at: 'failed', error: TavrikError.from(error) })
      }
      life.end()
    }
    scope.own(rerenderOnChange$.stream(() => void choose()))
    const findErrors = () => {
      const state = peek(state$)
      return state.at === 'failed' ? [state.error] : []
    }
    retryWhenConnected(scope, findErrors, () => void choose())

    function tryAgain(): void {
      // Some browsers remember until the page goes that a script did not come.
      if (++failures > 1) location.reload()
      else void choose()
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
