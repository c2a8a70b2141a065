/**
 * What home and the frame around every screen need before the first click, in one file of the build.
 * All other areas come with `area-files.ts`, so only an area that home shows belongs in here.
 */
import '../errors/show-worker-error'
import type { Module } from '#client/core'

export { addHomeIcons } from '#client/ui'

export const modules = Object.values(
  import.meta.glob<Module>(
    [
      '/client/{core,home,navigation,organizations,shell,store,ui}/**/*.module.ts',
      '/client/lists/{buttons,commands,new-list}/*.module.ts',
      '/client/lists/tavrik.lists.module.ts',
      '!/client/{core/formats,core/reactive,store/following,store/view-model,ui/virtual}/*.module.ts',
    ],
    { eager: true, import: 'default' },
  ),
)
