import { component, ObservableValue } from '#client/core'
import { Icon } from '#client/ui'

/** A picture that lies on this device only. */
export const LocalPicture = component<{ blob: Blob; class?: string }>(
  'tavrikLocalPicture',
  ({ blob$, class$ }, scope) => {
    const url$ = ObservableValue('')
    /** Such as the format of many phones, on other devices. */
    const unreadable$ = ObservableValue<string | undefined>(undefined)
    let revoke = () => {}
    scope.own(
      blob$.stream(blob => {
        revoke()
        const url = URL.createObjectURL(blob)
        revoke = () => URL.revokeObjectURL(url)
        url$.setValue(url)
      }),
    )
    scope.own(() => revoke())
    return () => {
      const url = url$.getValue()
      if (url === unreadable$.getValue()) return <Icon name="photo-off" />
      return <img class={class$.getValue()} src={url} alt="" onError={() => unreadable$.setValue(url)} />
    }
  },
)
