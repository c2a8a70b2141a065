/**
 * `TemplatesService`: copies a template into a folder of the user. What a visitor chooses waits on the device until they
 * have an account, for a day.
 */
import { carryOut, isCancel, type Needs, peek, text } from '#client/core'
import type { AnswerOf } from '#contract/define'
import type { List, Workspace } from '#contract/lists'
import type { Template } from '#contract/templates'
import { createUUID } from '#shared/utils/random'
import { readChoice, storedChoiceKey } from './stored-choice'

export interface TemplateData extends Pick<AnswerOf<'GET templates'>, 'templates'> {
  categories: AnswerOf<'GET templates'>['categoryDetails']
  /** Into which a template is copied without a question. */
  currentWorkspace: Workspace | null
}
interface Use {
  template: Template
  currentWorkspace?: Workspace | null
  userJustLoggedInOrRegistered?: boolean
}

export interface TemplatesService {
  load(currentWorkspace?: Workspace | null): Promise<TemplateData>
  addTemplateToLocalStorage(template: Template): void
  removeTemplateFromLocalStorage(): void
  useTemplate(use: Use): Promise<unknown>
  useListTemplate(use: Use): Promise<unknown>
  cloneWorkspaceTemplate(use: Use): Promise<unknown>
  cloneListTemplate(copy: {
    list: NonNullable<Template['listToClone']>
    workspaceId: number
  }): Promise<List | undefined>
  /** Copies what was chosen before signing in, if that was within a day. */
  createCachedTemplates(): Promise<unknown> | undefined
}

declare module '#client/core' {
  interface Services {
    TemplatesService: TemplatesService
  }
}

export const templatesNeeds = [
  'TavrikStore',
  'AuthenticationService',
  'HttpService',
  'LocalStorageService',
  'ListModelService',
  'WorkspaceModelService',
  'WorkspacesAndListsLiveCache',
  'CreationPlacesService',
  'TavrikUrlService',
  'TavrikUiDialogService',
  'TavrikLanguageService',
  'ToastService',
] as const

export function makeTemplatesService(needed: Needs<(typeof templatesNeeds)[number]>): TemplatesService {
  const { TavrikStore, AuthenticationService, HttpService, LocalStorageService, WorkspaceModelService } = needed
  const { WorkspacesAndListsLiveCache: cache, TavrikUrlService, TavrikUiDialogService, ToastService } = needed

  const sayFailure = (title: string) =>
    void ToastService.create({ type: 'error', message: title, showOkayButton: true })
  async function sayingFailure(use: () => Promise<unknown>): Promise<unknown> {
    try {
      return await use()
    } catch (error) {
      if (!isCancel(error))
        sayFailure(
          text(
            TavrikStore.isOnline()
              ? 'TEMPLATES.ERRORS.TEMPLATE_CREATION_FAILED'
              : 'TEMPLATES.ERRORS.NOT_SUPPORTED_OFFLINE',
          ),
        )
      return undefined
    }
  }

  /** The copying does not wait for it: before the first screen of a newcomer it would wait for the copy itself. */
  function goHome(scrollDownToWorkspaceById?: number): Promise<unknown> {
    const arrival = TavrikUrlService.goToState({ name: 'index', params: { scrollDownToWorkspaceById } })
    carryOut(arrival)
    return arrival
  }
  /** A document holds no lists, and in somebody else's folder not everybody may create one. */
  async function findFolders(): Promise<readonly Workspace[]> {
    await cache.getWorkspacesWithLists()
    return cache.getWorkspacesInWhichWeCanCreateLists()
  }
  const findCurrent = ({ currentWorkspace }: Use, folders: readonly Workspace[]) => {
    const current = folders.find(({ id }) => id === currentWorkspace?.id)
    return current && [current]
  }
  async function makeWorkspace(name: string): Promise<number> {
    const organizationId = needed.CreationPlacesService.chooseOrganizationId()
    return (await WorkspaceModelService.createWorkspaceForMe({ name, organizationId })).id
  }
  /** The answer of the server comes before its word of the new list. */
  async function renew(): Promise<void> {
    await TavrikStore.syncAllUserResources()
    await cache.reload()
  }

  async function copyAllLists({ template }: Use, workspaceId: number): Promise<void> {
    const copying = WorkspaceModelService.cloneAllListsOfWorkspaceToExistingWorkspace({
      sourceWorkspaceAllId: template.workspaceToClone?.id as number,
      targetWorkspaceAllId: workspaceId,
      cloneEntries: true,
    })
    await ToastService.createSpinner(copying, { title: text('TEMPLATES.COPYING', { name: template.name }) })
    await renew()
  }

  const askForPlace = ({ template, userJustLoggedInOrRegistered = false }: Use, kind: object) =>
    TavrikUiDialogService.createDialog('CloneListDialog', {
      ...kind,
      template: { ...template, title: template.name },
      displayTemplateTitle: userJustLoggedInOrRegistered,
    }).open()

  const service: TemplatesService = {
    async load(currentWorkspace = null) {
      const language = needed.TavrikLanguageService.getSelectedLanguage().key
      const { templates, categoryDetails, templateErrors } = await HttpService.ask('GET templates', { language })
      for (const message of templateErrors ?? [])
        ToastService.create({ type: 'error', title: 'Template definition error', message, showOkayButton: true })
      return { templates, categories: categoryDetails, currentWorkspace }
    },

    addTemplateToLocalStorage: template =>
      LocalStorageService.setItem(storedChoiceKey, JSON.stringify({ timestamp: Date.now(), template })),
    removeTemplateFromLocalStorage: () => LocalStorageService.removeItem(storedChoiceKey),

    useTemplate: use => (use.template.listToClone ? service.useListTemplate(use) : service.cloneWorkspaceTemplate(use)),

    useListTemplate: use =>
      sayingFailure(async () => {
        const list = use.template.listToClone as NonNullable<Template['listToClone']>
        const folders = await findFolders()
        const [first, second] = findCurrent(use, folders) ?? folders
        if (second) return askForPlace(use, { isSingleCollectionTemplate: true })
        const arrival = goHome(first?.id)
        const workspaceId = first?.id ?? (await makeWorkspace(text('DEFAULT_WORKSPACE_NAME')))
        const copy = await service.cloneListTemplate({ list, workspaceId })
        // Not every home screen shows the folders. Newcomers are led on, and others may have gone on themselves.
        if (!copy || use.userJustLoggedInOrRegistered) return copy
        // A small template is copied before home is there.
        await Promise.allSettled([arrival])
        if (peek(TavrikUrlService.state$).name === 'index') void TavrikUrlService.goToResourceState({ list: copy })
        return copy
      }),

    async cloneListTemplate({ list, workspaceId }) {
      const { name } = list
      const payload = { name, uuid: createUUID(), cloneEntries: true }
      const copying = needed.ListModelService.cloneListTemplate({
        listAllId: list.id,
        workspaceAllId: workspaceId,
        payload,
      })
      try {
        const copy = await ToastService.createSpinner(copying, { title: text('TEMPLATES.COPYING', { name }) })
        await renew()
        return copy as List
      } catch {
        sayFailure(text('TEMPLATES.ERRORS.LIST_CLONING_FAILED', { listType: 'other' }))
        return undefined
      }
    },

    cloneWorkspaceTemplate: use =>
      sayingFailure(async () => {
        const folders = await findFolders()
        const [current] = findCurrent(use, folders) ?? []
        const isNewcomer = use.userJustLoggedInOrRegistered && !folders.length
        if (!current && !isNewcomer) return askForPlace(use, { isWorkspaceTemplate: true })
        goHome(current?.id)
        return copyAllLists(use, current?.id ?? (await makeWorkspace(use.template.name)))
      }),

    createCachedTemplates() {
      const stored = LocalStorageService.getItem(storedChoiceKey)
      if (!stored || AuthenticationService.isGuest()) return undefined
      // Taken first, so that nobody else uses it too.
      service.removeTemplateFromLocalStorage()
      const template = readChoice(stored, Date.now())
      return template && service.useTemplate({ template, userJustLoggedInOrRegistered: true })
    },
  }
  return service
}
