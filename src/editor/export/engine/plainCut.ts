// A plain cut shows one film after another, each as it is. Its frames can go from the decoder to the encoder, which
// saves turning each into RGB and back: that takes longer than decoding and encoding together.
import type { VideoSample } from 'mediabunny';
import { isFullCropRect } from '../../geometry/crop';
import { openVideo } from '../../media/video/openVideo';
import type { CanvasSize } from '../../model/project';
import { hasSameSize } from '../../render/compositor/surfaces';
import { buildRenderTree } from '../../render/tree/buildRenderTree';
import {
  BlurBackgroundNode,
  ColorBackgroundNode,
  VideoNode,
  type VideoParams,
} from '../../render/tree/nodes';
import { resolveVisual } from '../../render/tree/resolveVisual';
import type { Cut } from './painter';

/** The clips of a plain cut in their order; null for any other cut. */
export async function findPlainClips({ settings, ...timeline }: Cut): Promise<VideoParams[] | null> {
  const { canvasSize, background } = settings;
  const nodes = buildRenderTree({ ...timeline, canvasSize, background }).children.filter(
    node => !(node instanceof ColorBackgroundNode || node instanceof BlurBackgroundNode),
  );
  if (!nodes.every(node => node instanceof VideoNode)) return null;
  const clips = nodes.map(node => node.params).sort((a, b) => a.timeOffset - b.timeOffset);
  let end = 0;
  for (const clip of clips) {
    if (clip.timeOffset !== end || !isUntouched(clip, canvasSize)) return null;
    end += clip.duration;
  }
  if (end < timeline.duration) return null;
  for (const file of new Set(clips.map(clip => clip.file))) {
    // What is wrong with a film that can't be opened is for the painter to say.
    if (!(await isPlainFilm(file, canvasSize).catch(() => false))) return null;
  }
  return clips;
}

function isUntouched(look: VideoParams, size: CanvasSize): boolean {
  const { animations, masks, crop, blendMode } = look;
  if (hasPictureKeyframes(animations) || masks?.length || blendMode !== 'normal') return false;
  if (crop && !isFullCropRect({ rect: crop })) return false;
  const visual = resolveVisual({ look, localTime: 0, renderer: size, source: size });
  const { position, scaleX, scaleY, rotate } = visual.transform;
  return (
    [position.x, position.y, rotate, visual.effectPasses.length].every(value => value === 0) &&
    [scaleX, scaleY, visual.opacity].every(value => value === 1) &&
    !visual.colorFilter &&
    !visual.effectFilter
  );
}

function hasPictureKeyframes(animations: VideoParams['animations']): boolean {
  return Object.keys(animations ?? {}).some(path => path !== 'volume');
}

/** As far as its header tells. */
async function isPlainFilm(file: Blob, size: CanvasSize): Promise<boolean> {
  const { input, track } = await openVideo(file);
  try {
    const shown = { width: await track.getDisplayWidth(), height: await track.getDisplayHeight() };
    return (
      hasSameSize(shown, size) && (await track.getRotation()) === 0 && isRec709(await track.getColorSpace())
    );
  } finally {
    input.dispose();
  }
}

/** Whether the encoder can take a decoded frame for the picture that painting it would give. */
export function isPlainSample(sample: VideoSample, size: CanvasSize): boolean {
  return (
    (sample.format === 'I420' || sample.format === 'NV12') &&
    hasSameSize({ width: sample.codedWidth, height: sample.codedHeight }, size) &&
    hasSameSize({ width: sample.displayWidth, height: sample.displayHeight }, size) &&
    sample.rotation === 0 &&
    !sample.flip &&
    isRec709(sample.colorSpace)
  );
}

/** What a film leaves unsaid is decoded as Rec. 709 in the limited range. */
function isRec709({ primaries, transfer, matrix, fullRange }: VideoColorSpaceInit): boolean {
  return !fullRange && [primaries, transfer, matrix].every(name => (name ?? 'bt709') === 'bt709');
}
