/** Voice messages: one recording at a time, which becomes a file of the next message. */
import {
  isCancel,
  listenDuringPress,
  type Observable,
  ObservableValue,
  peek,
  type Scope,
  type Stop,
  text,
} from '#client/core'
import { describeError } from '#client/shell'
import { isRecordingAudio$, makeAudioRecorder } from '#client/ui'
import { TavrikError } from '#shared/errors/errors'
import type { ComposerState } from './composer-state'

export interface Recording {
  seconds$: Observable<number>
  /** Asks for the microphone, and settles when the recording has begun, or could not. */
  start(): Promise<void>
  /** Resolves when the file is among the attachments. */
  stop(): Promise<void>
  cancel(): void
}

export function makeRecording(
  scope: Scope,
  { audioRecorder$ }: ComposerState,
  addFiles: (files: readonly File[]) => void,
  isKept: () => boolean,
): Recording {
  const toasts = scope.service('ToastService')
  const seconds$ = ObservableValue(0)
  let isAsking = false
  let stopCounting = () => {}

  function tellFailure(error: unknown): void {
    if (isCancel(error)) return
    const isRefused = error instanceof Error && error.name === 'NotAllowedError'
    if (isRefused) {
      toasts.error(text('COMPOSER.MICROPHONE_REFUSED'), { message: text('COMPOSER.MICROPHONE_REFUSED_TEXT') })
      return
    }
    if (error instanceof Error && error.name === 'NotFoundError') {
      toasts.error(text('COMPOSER.RECORDING_FAILED'), { message: text('COMPOSER.NO_MICROPHONE') })
      return
    }
    console.error('Error recording audio:', error)
    toasts.error(text('COMPOSER.RECORDING_FAILED'), { message: describeError(TavrikError.from(error)) })
  }

  function end(): void {
    stopCounting()
    seconds$.setValue(0)
    audioRecorder$.setValue(null)
  }

  async function start(): Promise<void> {
    if (isAsking || peek(audioRecorder$)) return
    if (peek(isRecordingAudio$)) {
      toasts.error(text('COMPOSER.RECORDING_FAILED'), { message: text('COMPOSER.RECORDS_ELSEWHERE') })
      return
    }
    isAsking = true
    try {
      const recorder = await makeAudioRecorder(scope.service('DeviceShell'))
      // Whoever has left the chat meanwhile must not be recorded.
      if (scope.isEnded) {
        recorder.promise.catch(() => {})
        recorder.cancel()
        return
      }
      recorder.promise.then(
        file => {
          end()
          addFiles([file])
        },
        error => {
          end()
          tellFailure(error)
        },
      )
      recorder.start()
      void scope.service('DeviceShell')?.haptics?.selection()
      audioRecorder$.setValue(recorder)
      stopCounting = scope.every(1000, () => seconds$.setValue(peek(seconds$) + 1))
    } catch (error) {
      tellFailure(error)
    } finally {
      isAsking = false
    }
  }

  const cancel = () => peek(audioRecorder$)?.cancel()
  // Another task was opened, which nobody takes for the end of what they say.
  scope.own(() => (isKept() ? peek(audioRecorder$)?.stop() : cancel()))
  return {
    seconds$: seconds$.readOnly(),
    start,
    async stop() {
      const recorder = peek(audioRecorder$)
      recorder?.stop()
      // A failure was told already. The attachment is added by whoever heard first.
      await recorder?.promise.catch(() => {})
    },
    cancel,
  }
}

/** In milliseconds, and in pixels. */
const [holdTime, maxDrift] = [300, 20]

/**
 * Many hold the microphone down to speak, and for that browsers send no click. The recording goes on when the finger is
 * lifted: what it says is sent by a press of its own.
 */
export const startsWhenHeld =
  (scope: Scope, start: () => void) =>
  (button: HTMLElement): Stop =>
    scope.listen<TouchEvent>(
      button,
      'touchstart',
      ({ touches: [down] }) => {
        if (!down) return
        const touch = scope.child('held button')
        let isHeld = false
        touch.after(holdTime, () => {
          isHeld = true
          start()
        })
        listenDuringPress<TouchEvent>(touch, button, 'touchmove', ({ touches: [now] }) => {
          const drift = now ? Math.max(Math.abs(now.clientX - down.clientX), Math.abs(now.clientY - down.clientY)) : 0
          if (!isHeld && drift > maxDrift) touch.end()
        })
        for (const type of ['touchend', 'touchcancel'])
          listenDuringPress(touch, button, type, event => {
            // The button that sends stands under the finger by now.
            if (isHeld) event.preventDefault()
            touch.end()
          })
      },
      { passive: true },
    )
