import type { ActionName, ResourceName } from '#contract/define'
import type { WorkerErrorType } from '#contract/store'

/**
 * Each name stands for itself. The compiler knows which there are, so no page has to load the whole contract; they
 * can't be listed.
 */
const namesOf = <Name extends string>() =>
  new Proxy({}, { get: (_, name) => (typeof name === 'string' && /^[A-Z]/.test(name) ? name : undefined) }) as {
    readonly [Each in Name]: Each
  }

const makeNameAccessors = () => ({
  actions: namesOf<ActionName>(),
  resources: namesOf<ResourceName>(),
  workerErrors: namesOf<WorkerErrorType>(),
})
export default makeNameAccessors

declare module '#client/store' {
  interface AccessorAreas {
    names: ReturnType<typeof makeNameAccessors>
  }
}
