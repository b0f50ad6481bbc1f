import { AudioSampleSource, canEncodeAudio, Mp3OutputFormat } from 'mediabunny';
import type { TimelineMix } from '../../media/sound/mixdown';
import type { ExportQuality } from '../../model/exports';
import { addSound, BITRATE_BY_QUALITY, writeMedia } from './writeMedia';

async function ensureMp3Encoder(): Promise<void> {
  if (await canEncodeAudio('mp3')) return;
  const { registerMp3Encoder } = await import('@mediabunny/mp3-encoder');
  registerMp3Encoder();
}

export async function encodeMp3({
  mix,
  quality,
  checkpoint,
}: {
  mix: TimelineMix;
  quality: ExportQuality;
  checkpoint: (progress: number) => void;
}): Promise<Blob> {
  await ensureMp3Encoder();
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
