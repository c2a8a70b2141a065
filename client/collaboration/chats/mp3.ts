/** Makes an MP3 file of a recording, for programs that play nothing else. It works in small steps: the page stays usable. */
import { Mp3Encoder } from '@breezystack/lamejs'

/** Speech needs no more. */
const [sampleRate, kilobitsPerSecond] = [44_100, 96]
/** What the encoder takes at a time; and after how many of those the page gets its turn. */
const [blockSize, blocksPerStep] = [1152, 200]

const toInteger = (sample: number) => Math.round(Math.max(-1, Math.min(1, sample)) * 0x7fff)

export async function encodeAsMp3(recording: Blob): Promise<Blob> {
  const context = new OfflineAudioContext(1, 1, sampleRate)
  const audio = await context.decodeAudioData(await recording.arrayBuffer())
  const channels = Array.from({ length: audio.numberOfChannels }, (_, channel) => audio.getChannelData(channel))
  const encoder = new Mp3Encoder(1, sampleRate, kilobitsPerSecond)
  const parts: BlobPart[] = []
  for (let start = 0, block = 0; start < audio.length; start += blockSize, block++) {
    const length = Math.min(blockSize, audio.length - start)
    const samples = Int16Array.from({ length }, (_, place) => {
      const sum = channels.reduce((total, channel) => total + (channel[start + place] ?? 0), 0)
      return toInteger(sum / channels.length)
    })
    parts.push(new Uint8Array(encoder.encodeBuffer(samples)))
    if (block % blocksPerStep === blocksPerStep - 1) await new Promise(resolve => setTimeout(resolve))
  }
  parts.push(new Uint8Array(encoder.flush()))
  return new Blob(parts, { type: 'audio/mpeg' })
}
