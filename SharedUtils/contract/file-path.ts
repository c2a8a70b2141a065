import type { AllId } from '#contract/define'

/**
 * The page's address of a file. `?dl=true` downloads it, `/convert?w=…&h=…` scales a picture to these pixels
 * or a few more. Pictures in a page bear no header, so the token's cookie lets them in.
 */
export const filePath = (fileAllId: AllId): string => `/api/v1/files/${encodeURIComponent(fileAllId)}`
