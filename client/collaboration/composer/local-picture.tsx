import { component, ObservableValue } from '#client/core'

/** A picture that lies on this device only. */
export const LocalPicture = component<{ blob: Blob; class?: string }>(
  'tavrikLocalPicture',
  ({ blob$, class$ }, scope) => {
    const url$ = ObservableValue('')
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
    return () => <img class={class$.getValue()} src={url$.getValue()} alt="" />
  },
)
