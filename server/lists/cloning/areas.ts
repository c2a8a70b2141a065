import { answersTo } from '../../belongings/areas'
import type { CopiedFolder, CopyingCall } from '../../belongings/define-belongings'

/** The former name, until its last caller asks `answersTo`. */
export const cloningAreas = answersTo('folder', 'copied').map(workspace => ({
  workspace: (call: CopyingCall, copied: CopiedFolder) => workspace(call, copied),
}))
