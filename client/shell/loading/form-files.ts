/**
 * What a guest needs to fill in a published form, in one file of the build. Home and the areas follow once the form is on
 * the screen, or before a question that needs them.
 */
import type { Module } from '#client/core'
import type { MakeAccessors } from '#client/store'

export const modules = Object.values(
  import.meta.glob<Module>(
    [
      '/client/store/{live-cache,rest-models}/*.module.ts',
      '/client/shell/routes/tavrik.bar.module.ts',
      '/client/ui/image/*.module.ts',
    ],
    { eager: true, import: 'default' },
  ),
)
/** All of them: nobody would notice that a question asks the store for something that is not there yet. */
export const accessors = Object.values(
  import.meta.glob<MakeAccessors>('/client/store/*.accessors.ts', { eager: true, import: 'default' }),
)
