/** Files that stay where they are: only their addresses are kept here. */
import { requests, type } from '#contract/define'
import type { StoredFile } from '#contract/files'
import { anyJson } from '#contract/values'
import { type ThirdPartyFileProvider, thirdPartyFileProviders } from '#shared/constants/data-model/connections'

export interface FileLink {
  /** Of the web: any other scheme could run in the page of whoever opens it. */
  fileUrl: string
  fileName: string
  size?: number | null
  mimetype?: string
  provider: ThirdPartyFileProvider
}

const isText = (given: unknown): given is string => typeof given === 'string' && given !== '' && given.length <= 4096

const isFileLink = (link: Partial<FileLink> | null): boolean =>
  isText(link?.fileUrl) &&
  /^https?:\/\//i.test(link.fileUrl) &&
  isText(link.fileName) &&
  (link.size == null || Number.isFinite(link.size)) &&
  (link.mimetype == null || isText(link.mimetype)) &&
  Object.values(thirdPartyFileProviders).some(provider => provider === link.provider)

export const fileLinkRequests = requests({
  /** Keeps them with the list. An action then puts them into an entry. */
  'POST lists/:listAllId/elements/:elementAllId/fileLinks': {
    body: { files: { type: 'array', items: { ...anyJson, customCheck: isFileLink }, max: 100 } },
    answer: type<StoredFile[]>(),
  },
})

declare module '#contract/define' {
  interface Requests extends FileLinkRequests {}
}
type FileLinkRequests = typeof fileLinkRequests
