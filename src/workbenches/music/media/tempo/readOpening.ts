import { ALL_FORMATS, AudioBufferSink, BlobSource, Input } from 'mediabunny';
import { monoOf } from '@/models/transcription/splitAudio';

/** The first seconds of a recording that is too long to be decoded as a whole, in one channel. */
export async function readOpening(
  file: Blob,
  seconds: number,
  wantedRate: number,
): Promise<{ samples: Float32Array; sampleRate: number }> {
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS });
  try {
    const track = await input.getPrimaryAudioTrack();
    if (!track) throw new Error('音频解码失败');
    const step = Math.max(1, Math.round(track.sampleRate / wantedRate));
    const samples = new Float32Array(Math.ceil((seconds * track.sampleRate) / step));
    let [frame, filled] = [0, 0];
    for await (const { buffer } of new AudioBufferSink(track).buffers(0, seconds)) {
      const mono = monoOf(buffer);
      // The rhythm of the kept samples goes on from one piece to the next.
      for (let at = (step - (frame % step)) % step; at < mono.length && filled < samples.length; at += step)
        samples[filled++] = mono[at] ?? 0;
      frame += mono.length;
    }
    return { samples: samples.slice(0, filled), sampleRate: track.sampleRate / step };
  } finally {
    input.dispose();
  }
}
