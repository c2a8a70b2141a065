/** Records the microphone while a question shows for how long. Saving answers with the file. */
import { ObservableValue, type Scope, text } from '#client/core'
import { formatSeconds, makeAudioRecorder } from './audio-recorder'

/**
 * Answers with a list of one file. When the question is not confirmed, its own reason is passed
 * on, so the caller can still tell leaving from breaking.
 */
export async function recordAudio(scope: Scope): Promise<File[]> {
  const shell = scope.service('DeviceShell')
  const questions = scope.service('TavrikConfirmService')
  const recorder = await makeAudioRecorder(shell)
  recorder.start()
  const text$ = ObservableValue(formatSeconds(0))
  let seconds = 0
  const stopCounting = scope.every(1000, () => text$.setValue(formatSeconds(++seconds)))
  try {
    await questions.confirm({ title: text('FILES.RECORDING'), text$, okButtonText: text('BUTTONS.SAVE') })
    recorder.stop()
    return [await recorder.promise]
  } catch (error) {
    // Nobody awaits the recording on this path. The handler is attached before cancelling, so a
    // rejection of it does not surface as unhandled.
    recorder.promise.catch(() => {})
    recorder.cancel()
    throw error
  } finally {
    stopCounting()
  }
}
