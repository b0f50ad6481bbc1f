import { Conversion, type Input, Mp4OutputFormat, Output, StreamTarget } from 'mediabunny';
import { createScratchFile } from '../../export/engine/exportFile';

/**
 * Recordings of broadcasts and streams begin with the time of their station. Everything in a cut counts from the first
 * frame, so the same pictures and sounds are written anew with times of their own; nothing is encoded again. The copy
 * lies in a private file, which the next start of the page removes. Null where it can't hold all of the tracks.
 */
export async function copyFromZero(input: Input, { name, type }: File): Promise<File | null> {
  const scratch = await createScratchFile();
  try {
    const target = new StreamTarget(scratch.writable, { chunked: true });
    const output = new Output({ format: new Mp4OutputFormat(), target });
    const conversion = await Conversion.init({
      input,
      output,
      copy: { mode: 'forced' },
      showWarnings: false,
    });
    if (conversion.discardedTracks.length > 0 || !conversion.isValid)
      throw new Error('A track would be lost');
    await conversion.execute();
    const kind = type.startsWith('audio/') ? 'audio/mp4' : 'video/mp4';
    return new File([await scratch.finish(kind)], name.replace(/\.\w+$/, '.mp4'), { type: kind });
  } catch {
    await scratch.discard();
    return null;
  }
}
