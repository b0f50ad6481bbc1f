import type { ExportFormat } from '../../model/exports';

/** Some browsers decode AAC but can't encode it. Their MP4 files get Opus. */
export async function chooseAudioCodec({
  format,
  sampleRate,
  encoder,
}: {
  format: ExportFormat;
  sampleRate: number;
  encoder?: Pick<typeof AudioEncoder, 'isConfigSupported'>;
}): Promise<'aac' | 'opus'> {
  if (format === 'webm') return 'opus';
  const config = { codec: 'mp4a.40.2', sampleRate, numberOfChannels: 2, bitrate: 192_000 };
  return !encoder || (await encoder.isConfigSupported(config)).supported ? 'aac' : 'opus';
}
