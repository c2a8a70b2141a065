import { component, ObservableValue } from '#client/core'

interface QrCodeProps {
  value: string
  /** In pixels. */
  size?: number
  /** What scanning it does, for those who can't see it. */
  label?: string
}

/** Cameras need this many empty modules around a code. */
const quietModules = 4

/** A text as a QR code, in the colours that suit the page when it opens. It can be read with a third of it covered. */
export const QrCode = component<QrCodeProps>('tavrikQrCode', ({ value$, size$, label$ }, scope) => {
  const colors = ['#fff', '#000']
  if (scope.service('BackgroundsService').isActiveBackgroundDark()) colors.reverse()
  const [ground, ink] = colors
  const encoder$ = ObservableValue<typeof import('uqr') | null>(null)
  import('uqr').then(
    encoder => encoder$.setValue(encoder),
    error => console.error('QR codes can’t be drawn', error),
  )

  return () => {
    const [encoder, size] = [encoder$.getValue(), size$.getValue() ?? 248]
    const code = encoder?.encode(value$.getValue(), { ecc: 'H', border: quietModules })
    const modules = code?.data.flatMap((row, y) => row.flatMap((isSet, x) => (isSet ? [`M${x} ${y}h1v1h-1z`] : [])))
    return (
      <svg
        role="img"
        aria-label={label$.getValue()}
        width={size}
        height={size}
        viewBox={`0 0 ${code?.size ?? 1} ${code?.size ?? 1}`}
        shape-rendering="crispEdges"
      >
        <rect width="100%" height="100%" fill={ground} />
        <path d={modules?.join('')} fill={ink} />
      </svg>
    )
  }
})
