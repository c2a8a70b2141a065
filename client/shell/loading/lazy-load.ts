/** `tavrikLazyLoad`: the one way into the modules that are not there from the start. */
import { type Application, findService, type Module, type ServiceName, type Services } from '#client/core'
import type { Dialog, DialogComponent, DialogName, Dialogs } from '#client/ui'
import { TavrikError } from '#shared/errors/errors'
import { copyStyleSheets } from './style-sheets'

/** Each opens its files. */
export type LazyModules = ReadonlyMap<string, () => Promise<readonly Module[]>>

/** Opens nothing yet: the caller does, or a toggle. */
type DialogMaker<D> =
  D extends DialogComponent<infer Input, infer Result> ? (input: Input) => Promise<Dialog<Result>> : never

export interface TavrikLazyLoad {
  /**
   * Loads modules and what they require, and hands out services: `const { EmojiService } = await
   * load('tavrik.emojiPicker', ['EmojiService'])`.
   */
  load<const Name extends ServiceName = never>(
    oneOrMoreModules: string | readonly string[],
    toInject?: readonly Name[],
  ): Promise<Pick<Services, Name>>
  /** Loads modules and gives their styles to another document, such as that of a print frame. */
  loadIntoDocument(target: { doc: Document; modules: readonly string[] }): Promise<void>
  /** What makes a service that may lie in a lazy module; undefined where this build has none. See `findLazyService`. */
  find(name: string): (() => Promise<unknown>) | undefined
  /** For a dialog whose services lie in a lazy module. */
  makeDialog<Name extends DialogName>(moduleName: string, dialogName: Name): DialogMaker<Dialogs[Name]>
}

declare module '#client/core' {
  interface Services {
    tavrikLazyLoad: TavrikLazyLoad
  }
  interface ApplicationEvents {
    /** Whoever prevents its default stops the loading, such as to load a newer page instead. */
    'tavrik-lazy-load-start': [event: Event]
  }
}

export function makeLazyLoad(
  application: Application,
  lazyModules: LazyModules,
  /** The lazy module that makes a service. */
  moduleOfService: Readonly<Record<string, string>> = {},
): TavrikLazyLoad {
  const added = new Set<Module>()

  /** The files of a module, behind those that it requires. `inHand` stops circles. */
  async function open(name: string, inHand: Set<string>): Promise<Module[]> {
    if (inHand.has(name)) return []
    inHand.add(name)
    const own = (await lazyModules.get(name)?.()) ?? []
    const required = await Promise.all(own.flatMap(({ requires }) => requires).map(each => open(each, inHand)))
    return [...required.flat(), ...own]
  }

  async function add(names: readonly string[]): Promise<void> {
    const unknown = names.find(name => !lazyModules.has(name))
    if (unknown !== undefined) throw new UnknownModuleError(`The lazy module "${unknown}" could not be found.`)
    const inHand = new Set<string>()
    const [modules] = await Promise.all([
      Promise.all(names.map(name => open(name, inHand))).then(files => files.flat()),
      findService(application, 'Areas')?.addAfterHome(),
    ])
    const fresh = modules.filter(module => !added.has(module))
    application.add(fresh)
    for (const module of fresh) added.add(module)
  }

  const lazyLoad: TavrikLazyLoad = {
    async load(oneOrMoreModules, toInject = []) {
      const start = new Event('tavrik-lazy-load-start', { cancelable: true })
      application.get('ApplicationEventBus').emit('tavrik-lazy-load-start', start)
      if (start.defaultPrevented) throw new Error('Lazy loading was prevented')
      try {
        await add([oneOrMoreModules].flat())
        return Object.fromEntries(toInject.map(name => [name, take(name)])) as never
      } catch (error) {
        if (error instanceof UnknownModuleError) throw error
        console.error(error)
        application.get('ErrorDialogService').openErrorDialog({ error: TavrikError.from(error) })
        throw error
      }
    },
    async loadIntoDocument({ doc, modules }) {
      await add(modules)
      await copyStyleSheets(document, doc)
    },
    find(name) {
      const take = () => application.get(name as ServiceName)
      if (application.has(name)) return async () => take()
      const module = moduleOfService[name]
      return module === undefined ? undefined : () => lazyLoad.load(module).then(take)
    },
    makeDialog: (moduleName, dialogName) =>
      (async (input: object) => {
        await lazyLoad.load(moduleName)
        return application.get('TavrikUiDialogService').createDialog(dialogName, ...([input] as never))
      }) as never,
  }

  const take = (name: ServiceName) => {
    const service = application.get(name)
    if (service === undefined || service === null) throw new Error(`${name} could not be injected.`)
    return service
  }
  return lazyLoad
}

class UnknownModuleError extends Error {}
