/**
 * Records the microphone while a question shows for how long. Saving answers with the file; the microphone is let go
 * either way.
 */
import { type DeviceShell, ObservableValue, type Scope, text } from '#client/core'

/** Stops, and answers with what was recorded. */
type Recording = () => Promise<File>

const endings = { 'audio/webm': '.weba', 'audio/ogg': '.oga', 'audio/mp4': '.m4a' }
const findFormat = () => Object.entries(endings).find(([type]) => globalThis.MediaRecorder?.isTypeSupported(type))

export const canRecordAudio = (shell: DeviceShell | undefined): boolean =>
  Boolean(shell ? shell.audio?.record && shell.files : navigator.mediaDevices && findFormat())

async function recordInPage(): Promise<Recording> {
  const [type, ending] = findFormat() ?? []
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true })
  const recorder = new MediaRecorder(stream, { mimeType: type })
  const chunks: Blob[] = []
  recorder.ondataavailable = ({ data }) => chunks.push(data)
  // It also stops by itself, when the microphone is taken away.
  const stopped = new Promise(resolve => (recorder.onstop = resolve))
  recorder.start()
  return async () => {
    recorder.stop()
    await stopped
    for (const track of stream.getTracks()) track.stop()
    return new File(chunks, `recording${ending}`, { type })
  }
}

async function recordOnDevice({ files, audio, platform }: DeviceShell): Promise<Recording> {
  const folder = await files?.find(files.folders.temporary)
  const entry = await folder?.file(platform === 'ios' ? 'recording.wav' : 'recording.aac', { create: true })
  const recording = entry && (await audio?.record?.(entry.address))
  if (!entry || !recording) throw new Error('Media plugin is not installed.')
  return async () => {
    await recording.stop()
    const stored = await entry.getFile()
    // Its bytes go with the device's file.
    const file = new File([await stored.arrayBuffer()], stored.name, { type: stored.type })
    await entry.remove()
    return file
  }
}

/** 0:07, 12:00, 1:02:03 */
export function formatSeconds(all: number): string {
  const [hours, minutes, seconds] = [Math.floor(all / 3600), Math.floor(all / 60) % 60, all % 60]
  const padded = (part: number) => String(part).padStart(2, '0')
  return hours ? `${hours}:${padded(minutes)}:${padded(seconds)}` : `${minutes}:${padded(seconds)}`
}

export async function recordAudio(scope: Scope): Promise<File[]> {
  const [shell, questions] = [scope.service('DeviceShell'), scope.service('TavrikConfirmService')]
  const finish = await (shell ? recordOnDevice(shell) : recordInPage())
  const text$ = ObservableValue(formatSeconds(0))
  let seconds = 0
  const stopCounting = scope.every(1000, () => text$.setValue(formatSeconds(++seconds)))
  const [answer] = await Promise.allSettled([
    questions.confirm({ title: text('FILES.RECORDING'), text$, okButtonText: text('BUTTONS.SAVE') }),
  ])
  stopCounting()
  const file = await finish()
  if (answer.status === 'rejected') throw answer.reason
  return [file]
}
