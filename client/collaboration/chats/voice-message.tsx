/** Plays a voice message where it stands. Only one plays at a time. */
import { component, ObservableValue, peek, text } from '#client/core'
import { Button, formatSeconds, Slider } from '#client/ui'
import type { StoredFile } from '#contract/files'

interface VoiceMessageProps {
  /** It lies on this device only. */
  blob?: Blob
  file?: StoredFile
}

/** Beyond the end of every recording: a browser learns its length by going there. */
const beyondEndSeconds = 1e101
let playing: HTMLAudioElement | undefined

export const VoiceMessage = component<VoiceMessageProps>('tavrikVoiceMessage', ({ blob$, file$ }, scope) => {
  const { fileUrl } = scope.service('TavrikFileService')
  const audio = new Audio()
  const isPlaying$ = ObservableValue(false)
  const duration$ = ObservableValue(0)
  const position$ = ObservableValue(0)
  const isSeeking$ = ObservableValue(false)
  const blob = peek(blob$)
  const file = peek(file$)
  const url = blob ? URL.createObjectURL(blob) : undefined
  scope.own(() => {
    audio.pause()
    if (url) URL.revokeObjectURL(url)
  })
  const takeDuration = () => {
    if (Number.isFinite(audio.duration)) duration$.setValue(audio.duration)
  }
  scope.listen(audio, 'loadedmetadata', () => {
    // Recordings don't state their length.
    if (audio.duration === Number.POSITIVE_INFINITY) audio.currentTime = beyondEndSeconds
    else takeDuration()
  })
  scope.listen(audio, 'durationchange', () => {
    takeDuration()
    if (audio.currentTime > audio.duration || audio.currentTime === beyondEndSeconds) audio.currentTime = 0
  })
  scope.listen(audio, 'timeupdate', () => {
    if (Number.isFinite(audio.duration) && !peek(isSeeking$))
      position$.setValue(Math.min(audio.currentTime, audio.duration))
  })
  scope.listen(audio, 'play', () => isPlaying$.setValue(true))
  for (const name of ['pause', 'ended']) scope.listen(audio, name, () => isPlaying$.setValue(false))
  audio.preload = 'metadata'
  audio.src = url ?? (file ? fileUrl(file) : '')

  function toggle(): void {
    if (peek(isPlaying$)) {
      audio.pause()
      return
    }
    if (playing !== audio) playing?.pause()
    playing = audio
    if (audio.ended || audio.currentTime >= audio.duration) audio.currentTime = 0
    audio.play().catch(() => {
      scope.service('ToastService').error(text('CHATS.CANT_PLAY'), { message: text('CHATS.CANT_PLAY_TEXT') })
    })
  }

  return () => {
    const duration = duration$.getValue()
    const position = position$.getValue()
    return (
      <div class="ui-bubble tavrik-voice">
        <Button
          icon={isPlaying$.getValue() ? 'player-pause' : 'player-play'}
          label={text(isPlaying$.getValue() ? 'CHATS.PAUSE' : 'CHATS.PLAY')}
          onPress={toggle}
        />
        <Slider
          label={text('CHATS.POSITION')}
          value={position}
          max={Math.max(duration, 0.1)}
          isActive$={isSeeking$}
          onChange={seconds => {
            position$.setValue(seconds)
            audio.currentTime = seconds
          }}
        />
        <span class="ui-number ui-muted">{formatSeconds(position > 0 ? position : duration)}</span>
      </div>
    )
  }
})
