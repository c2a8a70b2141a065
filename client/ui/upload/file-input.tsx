import type { ComponentChildren } from 'preact'
import { carryOut, component, ObservableValue, peek } from '#client/core'
import { Button, type ButtonProps } from '../button/button'

interface FileInputProps extends Pick<ButtonProps, 'kind' | 'icon' | 'label' | 'size' | 'isBusy'> {
  /** While a promise that it answers with is under way, the button turns and takes no other file. */
  onChange: (files: File[]) => unknown
  /** Patterns such as "image/*", with commas between them. */
  accept?: string
  allowMultiple?: boolean
  children?: ComponentChildren
}

/** A button that opens the system's choice of files. The same file again is a new choice. */
export const FileInput = component<FileInputProps>('tavrikUiFileInput', props => {
  const { onChange, accept$, allowMultiple$, kind$, icon$, label$, size$, isBusy$, children$ } = props
  const input = { current: null as HTMLInputElement | null }
  const isTaking$ = ObservableValue(false)
  const take = ({ currentTarget }: { currentTarget: HTMLInputElement }) => {
    const files = [...(currentTarget.files ?? [])]
    currentTarget.value = ''
    if (peek(isTaking$)) return
    const work = onChange(files)
    if (!(work instanceof Promise)) return
    isTaking$.setValue(true)
    carryOut(work.finally(() => isTaking$.setValue(false)))
  }
  return () => (
    <>
      <input
        ref={input}
        type="file"
        hidden
        accept={accept$.getValue()}
        multiple={allowMultiple$.getValue()}
        onChange={take}
      />
      <Button
        kind={kind$.getValue()}
        icon={icon$.getValue()}
        label={label$.getValue()}
        size={size$.getValue()}
        isBusy={isBusy$.getValue() || isTaking$.getValue()}
        onPress={() => input.current?.click()}
      >
        {children$.getValue()}
      </Button>
    </>
  )
})
