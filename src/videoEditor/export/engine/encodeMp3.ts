import { AudioSampleSource, Mp3OutputFormat } from 'mediabunny';
import type { TimelineMix } from '../../media/sound/mixdown';
import type { ExportQuality } from '../../model/exports';
import { ensureSoundEncoder } from './soundEncoders';
import { addSound, BITRATE_BY_QUALITY, writeMedia } from './writeMedia';

export async function encodeMp3({
  mix,
  quality,
  checkpoint,
}: {
  mix: TimelineMix;
  quality: ExportQuality;
  checkpoint: (progress: number) => void;
}): Promise<Blob> {
  await ensureSoundEncoder('mp3');
  return writeMedia(new Mp3OutputFormat(), async output => {
    const source = new AudioSampleSource({ codec: 'mp3', quality: BITRATE_BY_QUALITY[quality] });
    output.addAudioTrack(source);
    await output.start();
    let firstFrame = 0;
    for await (const sound of mix.windows()) {
      await addSound(source, sound, { firstFrame, sampleRate: mix.sampleRate });
      firstFrame += sound[0].length;
      checkpoint(firstFrame / mix.length);
    }
  });
}
