import { component } from '#client/core'
import { storedImage } from '#client/ui'

/** The picture above the pages. It comes apart from them: most forms have none. */
export const Cover = component<{ imageId: number }>('tavrikFormPageCover', ({ imageId$ }, scope) => {
  const src$ = storedImage(scope, imageId$, 640, 168)
  return () => <img class="tavrik-form__cover" src={src$.getValue()} alt="" />
})
