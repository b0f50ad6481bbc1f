import type { ModelRequest } from '../contract/generationParams';
import { checkImageSize, checkVideoSize } from '../media/mediaLimits';
import { probeMediaSeconds } from '../media/probes';

/** Models that follow a motion for only 10 seconds when the result keeps the picture's orientation. */
const shortMotionModels = ['kling-motion-v3-pro', 'kling-v3.0-std-motion'];

/** The limits of the character's picture, and of the video whose motion the character follows. */
export const motionReferenceLimits = {
  images: { minEdge: 300, maxEdge: 65_536, maxRatio: 2.5 },
  videos: { minEdge: 340, maxEdge: 3850 },
};

/**
 * Refuses material that motion control would refuse, before anything is uploaded. Answers the seconds of the motion,
 * where they can be read.
 */
export async function checkMotionMaterial(
  { characterOrientation }: Pick<ModelRequest, 'characterOrientation'>,
  upstreamModel: string,
  [character]: readonly string[],
  videos: readonly string[],
): Promise<number | undefined> {
  const isShort = characterOrientation === 'image' && shortMotionModels.includes(upstreamModel);
  const longest = isShort ? 10 : 30;
  const durations = await Promise.all(videos.map(video => probeMediaSeconds(video, 'video')));
  for (const seconds of durations) {
    if (seconds !== undefined && (seconds < 2.9 || seconds > longest + 0.1)) {
      const current = `当前视频时长${seconds.toFixed(1)}s`;
      throw new Error(`动作参考视频时长需在 3-${longest} 秒之间，${current}`);
    }
  }
  const [motion] = videos;
  if (character) await checkImageSize(character, '角色图', motionReferenceLimits.images);
  if (motion) await checkVideoSize(motion, '动作参考视频', motionReferenceLimits.videos);
  return durations[0];
}
