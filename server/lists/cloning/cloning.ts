import type { ResourceChange } from '../../action'
import type { CopyingCall } from '../../belongings/define-belongings'

/**
 * Each `yield` may end a write, and says what it changed. What follows goes on with the call that it answers with, which
 * has a time of its own.
 */
export type CloningSteps<Result> = Generator<ResourceChange[], Result, CopyingCall>
