/**
 * Records the microphone into a file: in the page, or with the phone app's own recorder. One recording runs at a time.
 * Whatever ends it, the microphone is let go.
 */
import { type DeviceShell, type Observable, ObservableValue, peek } from '#client/core'

export interface AudioRecorder {
  /** Settles once: with the file, or as cancelled, which `isCancel` tells from a failure. */
  promise: Promise<File>
  start(): void
  stop(): void
  /** What was recorded is thrown away. */
  cancel(): void
}

/** What differs between page and phone. */
interface Microphone {
  start(): void
  /** Answers with what was recorded, and lets the microphone go. */
  finish(): Promise<File>
  /** It was taken away in the middle. What there is until then is kept. */
  onEnd?(callback: () => void): void
}

const endings = { 'audio/webm': '.weba', 'audio/ogg': '.oga', 'audio/mp4': '.m4a' }
const findFormat = () => Object.entries(endings).find(([type]) => globalThis.MediaRecorder?.isTypeSupported(type))

/** The desktop app of macOS is given no microphone. */
const hasMicrophone = () => Boolean(navigator.mediaDevices) && !globalThis.tavrikDesktopShell?.is?.macos

export const canRecordAudio = (shell: DeviceShell | undefined): boolean =>
  Boolean(shell ? shell.audio?.record && shell.files : hasMicrophone() && findFormat())

const isRecordingNow$ = ObservableValue(false)
export const isRecordingAudio$: Observable<boolean> = isRecordingNow$.readOnly()

async function openInPage(): Promise<Microphone> {
  const [type, ending] = findFormat() ?? []
  if (!type) throw new Error('No supported audio format found for browser.')
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true })
  const recorder = new MediaRecorder(stream, { mimeType: type })
  const chunks: Blob[] = []
  recorder.ondataavailable = ({ data }) => data.size > 0 && chunks.push(data)
  const letGo = () => {
    for (const track of stream.getTracks()) track.stop()
  }
  const stopped = new Promise<void>(resolve => {
    recorder.addEventListener('stop', () => {
      letGo()
      resolve()
    })
  })
  return {
    start: () => recorder.start(),
    async finish() {
      if (recorder.state === 'inactive') letGo()
      else {
        recorder.stop()
        await stopped
      }
      return new File(chunks, `recording${ending}`, { type })
    },
    onEnd: callback => recorder.addEventListener('stop', callback),
  }
}

async function openOnDevice({ files, audio, platform, power }: DeviceShell): Promise<Microphone> {
  const folder = await files?.find(files.folders.temporary)
  const entry = await folder?.file(platform === 'ios' ? 'recording.wav' : 'recording.aac', { create: true })
  const record = audio?.record
  if (!entry || !record) throw new Error('Media plugin is not installed.')
  let recording: ReturnType<typeof record> | undefined
  // The recording goes on without it, as long as the screen is lit.
  const warn = (error: unknown) => console.warn('The phone may fall asleep while it records', error)
  return {
    start() {
      void power?.keepAwake().catch(warn)
      recording = record(entry.address)
    },
    async finish() {
      void power?.allowSleep().catch(warn)
      try {
        await (await recording)?.stop()
        const stored = await entry.getFile()
        // Its bytes go with the device's file.
        return new File([await stored.arrayBuffer()], stored.name, { type: stored.type })
      } finally {
        await entry.remove().catch(error => console.warn('failed to remove temporary recording file', error))
      }
    },
  }
}

/** Asks for the microphone. A refusal rejects with the browser's own NotAllowedError. */
export async function makeAudioRecorder(shell: DeviceShell | undefined): Promise<AudioRecorder> {
  if (peek(isRecordingNow$)) throw new Error('Already recording audio.')
  const microphone = await (shell ? openOnDevice(shell) : openInPage())
  const { promise, resolve, reject } = withResolvers<File>()
  let state: 'ready' | 'recording' | 'ended' = 'ready'

  function end(settle: (file: Promise<File>) => void): void {
    if (state === 'ended') return
    if (state === 'recording') isRecordingNow$.setValue(false)
    state = 'ended'
    settle(microphone.finish())
  }
  const stop = () => state === 'recording' && end(file => void file.then(resolve, reject))
  microphone.onEnd?.(stop)
  return {
    promise,
    start() {
      if (state !== 'ready') return
      state = 'recording'
      isRecordingNow$.setValue(true)
      microphone.start()
    },
    stop: () => void stop(),
    cancel: () =>
      end(file => {
        file.catch(() => {})
        reject(Object.assign(new Error('Recording was canceled.'), { name: 'AbortError', canceled: true }))
      }),
  }
}

function withResolvers<T>() {
  let resolve = (_: T) => {}
  let reject = (_: unknown) => {}
  const promise = new Promise<T>((keep, refuse) => {
    resolve = keep
    reject = refuse
  })
  return { promise, resolve, reject }
}

/** 0:07, 12:00, 1:02:03 */
export function formatSeconds(all: number): string {
  const hours = Math.floor(all / 3600)
  const minutes = Math.floor(all / 60) % 60
  const seconds = Math.floor(all % 60)
  const padded = (part: number) => String(part).padStart(2, '0')
  return hours ? `${hours}:${padded(minutes)}:${padded(seconds)}` : `${minutes}:${padded(seconds)}`
}
