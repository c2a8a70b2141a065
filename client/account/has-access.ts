import type { StateContext } from '#client/shell'

/**
 * The list behind a password link, for whoever may open it already. The server is asked, not the copy on this device:
 * after a change of the password that would lead past the only screen that helps.
 */
export async function findOpenTarget({
  service,
  params,
}: StateContext): Promise<{ state: string; params?: object } | undefined> {
  const urls = service('TavrikUrlService')
  const target = params.redirect && urls.getStateFromUrl({ url: params.redirect })
  if (!target) return undefined
  // Whoever can't be known here signs in.
  const workspaces = await service('HttpService')
    .ask('GET users/me/workspacesWithLists')
    .catch(() => [])
  const hasAccess = workspaces.some(({ lists }) => lists?.some(({ shortId }) => shortId === target.params?.listShortId))
  return hasAccess ? { state: target.name, params: target.params } : undefined
}
