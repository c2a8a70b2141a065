/** `SoundService`: the three short sounds of the app. Whoever plays one asks first whether the user wants sounds. */
import { type Needs, peek } from '#client/core'
import { isRecordingAudio$ } from '#client/ui'

export type SoundService = ReturnType<typeof makeSoundService>
declare module '#client/core' {
  interface Services {
    SoundService: SoundService
  }
}

export function makeSoundService({
  AuthenticationService,
  TavrikUrlService,
  DeviceShell,
}: Needs<'AuthenticationService' | 'TavrikUrlService' | 'DeviceShell'>) {
  let count = 0
  function makeSound(path: string): () => Promise<void> {
    const id = `sound_${++count}`
    const address = () => TavrikUrlService.getStaticPath(`sounds/${path}`)
    let preload: Promise<void> | undefined
    let element: HTMLAudioElement | undefined
    return async () => {
      const native = DeviceShell?.audio
      if (native?.preload && native.play) {
        // A phone can't play and record at the same time.
        if (peek(isRecordingAudio$)) throw new Error('Recording audio.')
        preload ??= native.preload(id, address())
        await preload
        return native.play(id)
      }
      element ??= new Audio(address())
      element.currentTime = 0
      // Browsers are silent until the user has pressed something, and nobody misses a sound.
      await element.play().catch(() => {})
    }
  }
  return {
    isSoundEnabled: (): boolean => AuthenticationService.getUserSettings().soundEnabled === true,
    playTaskCompleteSound: makeSound('task-complete.wav'),
    playMessageReceivedSound: makeSound('new-message.mp3'),
    playMessageSentSound: makeSound('message-sent.mp3'),
  }
}
