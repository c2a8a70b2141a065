import { expect, test, vi } from 'vitest'
import { startServer } from '#server/testing'
import { openStore } from '../sync/testing'

const described = vi.hoisted(() => ({ requests: [] as string[], loaders: [] as string[], commands: [] as string[] }))
/** Notes every name that the contract describes, whether its file exports it or not. */
vi.mock('#contract/define', async original => {
  const define = await original<typeof import('#contract/define')>()
  const noting =
    (kind: keyof typeof described, namesOf: (given: never) => string[] = Object.keys) =>
    (given: never) => {
      described[kind].push(...namesOf(given))
      return (define[kind] as (described: never) => unknown)(given)
    }
  return {
    ...define,
    requests: noting('requests'),
    commands: noting('commands'),
    loaders: noting('loaders', namesOfLoaders),
  }
})
function namesOfLoaders(loaders: object): string[] {
  return Object.entries(loaders).flatMap(([resource, functions]) =>
    Object.keys(functions).map(name => `${resource}.${name}`),
  )
}

const routeFiles = import.meta.glob<object>(['../../server/**/*.routes.ts', '../../server/**/*.http.ts'], {
  eager: true,
  import: 'default',
})
const commandFiles = import.meta.glob<(store: object) => object>('../*/*.commands.ts', {
  eager: true,
  import: 'default',
})

test('whatever the contract describes is answered, and in one place', async () => {
  const { url, signInSample } = await startServer()
  const store = await openStore({ url, token: signInSample() })
  const answered = {
    // The batch is the core's own.
    requests: ['POST actions', ...Object.values(routeFiles).flatMap(Object.keys)],
    loaders: namesOfLoaders(store.loaders),
    commands: Object.values(commandFiles).flatMap(make => Object.keys(make(store))),
  }
  store.end()
  for (const kind of ['requests', 'loaders', 'commands'] as const) {
    expect(described[kind]).not.toEqual([])
    const notOnce = described[kind].filter(name => answered[kind].filter(each => each === name).length !== 1)
    expect.soft(notOnce, kind).toEqual([])
  }
})
