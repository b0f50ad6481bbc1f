import { ALL_FORMATS, AudioBufferSink, BlobSource, Input } from 'mediabunny';
import type { WaveformPeaks } from './waveformPeaks';

/** From here on a sound is heard at some of its places only: decoded whole, an hour takes more than a gigabyte. */
const longSeconds = 600;

const stretches = 1024;
const placesPerStretch = 4;

const strongest = (samples: Float32Array) =>
  samples.reduce((peak, sample) => (Math.abs(sample) > Math.abs(peak) ? sample : peak), 0);

/** The peaks of a long sound in one channel; nothing for a short one, and for one that can't be read in pieces. */
export async function readLongSoundPeaks(file: Blob): Promise<WaveformPeaks | undefined> {
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS });
  try {
    const track = await input.getPrimaryAudioTrack();
    const duration = (await track?.computeDuration()) ?? 0;
    if (!track || duration < longSeconds || !(await track.canDecode())) return undefined;
    const count = stretches * placesPerStretch;
    const places = Array.from({ length: count }, (_, index) => ((index + 0.5) / count) * duration);
    const peaks = Array<number>(stretches).fill(0);
    let place = 0;
    for await (const found of new AudioBufferSink(track).buffersAtTimestamps(places)) {
      const stretch = Math.floor(place++ / placesPerStretch);
      const peak = found ? strongest(found.buffer.getChannelData(0)) : 0;
      if (Math.abs(peak) > Math.abs(peaks[stretch] ?? 0)) peaks[stretch] = peak;
    }
    return { peaks: [peaks], duration };
  } finally {
    input.dispose();
  }
}
