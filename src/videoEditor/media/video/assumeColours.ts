import type { InputVideoTrack } from 'mediabunny';

const HD_HEIGHT = 720;

/**
 * Players take a small film that names no matrix for Rec. 601. The media library would decode it as Rec. 709, which
 * moves its greens by 20, and its sinks take their settings from the track alone.
 */
export async function assumeColours(track: InputVideoTrack): Promise<void> {
  const config = await track.getDecoderConfig();
  if (!config || config.colorSpace?.matrix || (config.codedHeight ?? HD_HEIGHT) >= HD_HEIGHT) return;
  track.getDecoderConfig = async () => ({
    ...config,
    colorSpace: { ...config.colorSpace, matrix: 'smpte170m' },
  });
}
