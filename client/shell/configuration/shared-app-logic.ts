/**
 * `SharedAppLogic`: what the apps of the suite are called, what records are called in them, and the installation of
 * this one.
 */
import { snakeCase } from 'es-toolkit'
import { type Needs, type TextKey, text } from '#client/core'
import type { List, Workspace } from '#contract/lists'
import { findApp } from '#shared/apps/apps'
import {
  isWorkspaceChat,
  isWorkspaceDocument,
  isWorkspaceNotebook,
  isWorkspacePrivateChat,
} from '#shared/lists/resource-types'
import { getPrivateChatUsers } from '#shared/places/tree'

export type SharedAppLogic = ReturnType<typeof makeSharedAppLogic>

declare module '#client/core' {
  interface Services {
    SharedAppLogic: SharedAppLogic
  }
}

const getAppName = (appType: string): string => findApp(appType)?.name ?? appType
const getAppShortName = (appType: string): string => findApp(appType)?.shortName ?? getAppName(appType)
const getAppIconClassNames = (appType: string): string => findApp(appType)?.iconClassNames ?? ''
function getAppDescription(appType: string): string {
  const key = `APP_DESCRIPTIONS.${snakeCase(appType).toUpperCase()}`
  const description = text(key as TextKey)
  return description === key ? '' : description
}

export function makeSharedAppLogic({
  globals: { appType },
  appConfig,
  AuthenticationService,
}: Needs<'globals' | 'appConfig' | 'AuthenticationService'>) {
  const getPrivateChatUser = (workspace: Workspace) =>
    getPrivateChatUsers(workspace).find(({ id }) => id !== AuthenticationService.getCurrentUserId())
  /** A state inside another one asks at the same moment as that one. */
  let installing: Promise<unknown> | undefined

  return {
    getAppName,
    getAppShortName,
    getAppDescription,
    getAppIconClassNames,
    getPrivateChatUser,
    isWorkspaceNotebook,
    getCurrentAppName: () => getAppName(appType),
    getCurrentAppShortName: () => getAppShortName(appType),
    getCurrentAppDescription: () => getAppDescription(appType),
    getCurrentAppIconClassNames: () => getAppIconClassNames(appType),

    /** A chat between two is named after the other one. */
    getWorkspaceName(workspace: Workspace | null | undefined): string {
      if (!workspace) return text('ERRORS.NOT_FOUND.NAME')
      return isWorkspacePrivateChat(workspace)
        ? (getPrivateChatUser(workspace)?.fullname ?? text('STORE.USER_NOT_CACHED'))
        : workspace.name
    },
    getListName: (list: Pick<List, 'name'> | null | undefined): string => list?.name ?? text('ERRORS.NOT_FOUND.NAME'),
    canWorkspaceBeRenamed: (workspace: Workspace): boolean => !isWorkspacePrivateChat(workspace),
    /** Whether it can be cloned. */
    canWorkspaceBeConed: (workspace: Workspace): boolean =>
      !isWorkspaceChat(workspace) && !isWorkspaceDocument(workspace),

    installApp(): Promise<unknown> {
      installing ??= Promise.resolve(appConfig.getInContext('installApp')?.()).finally(() => {
        installing = undefined
      })
      return installing
    },
  }
}
