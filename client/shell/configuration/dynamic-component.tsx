import { mapValues } from 'es-toolkit'
import type { FunctionComponent } from 'preact'
import { component, type Observable, ObservableValue, peek } from '#client/core'
import type { AttributesOf, ElementName } from './elements'

interface DynamicComponentProps<Name extends ElementName> {
  /** What was asked for; the product may show something else in its place, or nothing. */
  component: Name
  attributes?: AttributesOf<Name>
  /** Each change decides anew. */
  rerenderOnChange$?: Observable<unknown>
}

/** Shows a component by its name. Where none has the name there is a gap. */
export const DynamicComponent = component<DynamicComponentProps<ElementName>>(
  'tavrik-dynamic-component',
  (props, scope) => {
    const { component$, attributes$, rerenderOnChange$ } = props
    const { getComponent } = scope.service('appConfig')
    const elements = scope.service('Elements')
    const chosen$ = ObservableValue<FunctionComponent<object> | undefined>(undefined)
    let latest = 0

    async function choose() {
      const question = ++latest
      const name = await getComponent(peek(component$), mapValues(peek(attributes$) ?? {}, present))
      const Chosen = name ? await elements.get(name)?.() : undefined
      // A slow answer must not take the place of a newer one.
      if (question === latest) chosen$.setValue(Chosen)
    }
    scope.own(rerenderOnChange$.stream(() => void choose().catch(console.error)))

    return () => {
      const Chosen = chosen$.getValue()
      return Chosen ? <Chosen {...attributes$.getValue()} /> : null
    }
  },
) as <Name extends ElementName>(props: DynamicComponentProps<Name>) => ReturnType<FunctionComponent>

const present = (value: unknown): unknown => (isObservable(value) ? peek(value) : value)
const isObservable = (value: unknown): value is Observable<unknown> =>
  typeof value === 'object' && value !== null && 'getValue' in value
