/*
 * Connects the icon settings to the store. Each choice picks the accessor for the resource's kind
 * and id at that moment, builds an action with it and dispatches that.
 */
import { component, peek } from '#client/core'
import type { IconOwner, OwnerKind } from './default-icons'
import { type IconChange, IconSettings, type Picture } from './icon-settings'

interface ResourceIconSettingsProps {
  resource: IconOwner & { id?: number }
  resourceType: OwnerKind
}

/**
 * The order matters: the pair is taken apart by position, first the builder that uploads, then the
 * one that deletes.
 */
const builders = {
  image: ['uploadImage', 'deleteImage'],
  coverImage: ['uploadCoverImage', 'deleteCoverImage'],
} as const

/** A section of the settings of a list, workspace or organization. Every choice is stored at once. */
export const ResourceIconSettings = component<ResourceIconSettingsProps>(
  'tavrikResourceIconSettings',
  ({ resource$, resourceType$ }, scope) => {
    const store = scope.service('TavrikStore')
    // All three offer the same builders for this.
    const accessor = () => store[peek(resourceType$) as 'list']({ id: peek(resource$).id as number })
    const change = (values: IconChange) => void store.dispatch(accessor().update(values))
    // Null selects the deleting builder. Unlike `change`, this returns the promise of the
    // dispatch, so the picture row can pass it on to its controls.
    const changePicture = (which: Picture, file: File | null) => {
      const [upload, remove] = builders[which]
      return file ? store.dispatch(accessor()[upload]({ file })) : store.dispatch(accessor()[remove]())
    }
    return () => {
      const resource = resource$.getValue()
      return (
        <IconSettings
          resource={resource}
          resourceType={resourceType$.getValue()}
          onChange={change}
          hasPictures
          onPicture={changePicture}
        />
      )
    }
  },
)
