import { AudioSample, Output, type OutputFormat, Quality, StreamTarget } from 'mediabunny';
import type { Stereo } from '../../media/sound/samples';
import type { ExportQuality } from '../../model/exports';
import { createExportFile, type ExportFile } from './exportFile';

const level = (quality: 'low' | 'medium' | 'high' | 'very-high') =>
  new Quality({ quality, preferBitrate: true });

/** The media library derives the bit rate from the level, the codec and the picture's size. */
export const BITRATE_BY_QUALITY: Record<ExportQuality, Quality> = {
  low: level('low'),
  medium: level('medium'),
  high: level('high'),
  very_high: level('very-high'),
};

const WRITE_BYTES = 2 * 1024 * 1024;

/** `fill` adds the tracks, starts the output and feeds it. When it throws, nothing is left of the file. */
export async function writeMedia(
  format: OutputFormat,
  fill: (output: Output) => Promise<void>,
  into?: ExportFile,
): Promise<Blob> {
  const file = into ?? (await createExportFile());
  const target = new StreamTarget(file.writable, { chunked: true, chunkSize: WRITE_BYTES });
  const output = new Output({ format, target });
  try {
    await fill(output);
    await output.finalize();
    return await file.finish(format.mimeType);
  } catch (error) {
    await output.cancel().catch(() => {});
    await file.discard();
    throw error;
  }
}

export async function addSound(
  source: { add(sample: AudioSample): Promise<void> },
  [left, right]: Stereo,
  { firstFrame, sampleRate }: { firstFrame: number; sampleRate: number },
): Promise<void> {
  const data = new Float32Array(left.length * 2);
  data.set(left);
  data.set(right, left.length);
  const timestamp = firstFrame / sampleRate;
  const sample = new AudioSample({ data, format: 'f32-planar', numberOfChannels: 2, sampleRate, timestamp });
  try {
    await source.add(sample);
  } finally {
    sample.close();
  }
}
