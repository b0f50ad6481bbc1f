import type { ModelRequest } from '../contract/generationParams';
import { durationWithin, nonEmpty, oneOf } from '../contract/requestFields';
import type { GatewayTaskRun } from './gatewayTaskAdapter';
import type { JobRoute } from './jobRoute';

const klingTextRatios = ['16:9', '9:16', '1:1'] as const;

type KlingRun = GatewayTaskRun<JobRoute>;

/** The older models take their switches as words. */
const takesWords = (model: string) => model.includes('v2.6');
const isTurbo = (model: string) => model.includes('v2.5-turbo');

function first(list: readonly string[], missing: string): string {
  const [item] = list;
  if (!item) throw new Error(missing);
  return item;
}

export const negativePromptOf = ({ negativePrompt }: ModelRequest) => negativePrompt?.trim() || undefined;
const keepsSound = ({ keepOriginalSound }: ModelRequest) => keepOriginalSound !== false;
const wholeSeconds = (seconds = 0) => (seconds > 0 ? Math.ceil(seconds) : undefined);

function motionBody({ request, route, references, sourceSeconds }: KlingRun) {
  const keep = keepsSound(request);
  return {
    image_url: first(references.images, '可灵 动作控制需要 1 个角色图片'),
    video_url: first(references.videos, '可灵 动作控制需要 1 个动作参考视频'),
    prompt: request.prompt.trim() || undefined,
    duration: wholeSeconds(sourceSeconds),
    extra: {
      characterOrientation: request.characterOrientation === 'image' ? 'image' : 'video',
      keepOriginalSound: takesWords(route.model) ? (keep ? 'yes' : 'no') : keep,
      negativePrompt: negativePromptOf(request),
    },
  };
}

function editBody({ request, references, sourceSeconds }: KlingRun) {
  return {
    video_url: first(references.videos, '可灵 视频编辑需要 1 个源视频'),
    prompt: request.prompt,
    duration: wholeSeconds(sourceSeconds),
    extra: { keepOriginalSound: keepsSound(request), imageUrls: nonEmpty(references.images, 4) },
  };
}

function durationFor(model: string, asked: number | undefined): number {
  if (!takesWords(model) && !isTurbo(model)) return durationWithin(asked, [3, 15]);
  return durationWithin(asked, [0, 15]) <= 7 ? 5 : 10;
}

function generationBody({ request, route: { job, model }, references: { images } }: KlingRun) {
  const duration = durationFor(model, request.duration);
  const hasSound = request.sound === true;
  const sound = takesWords(model) ? String(hasSound) : hasSound;
  const shared = { prompt: request.prompt, duration };
  const extra = { duration: String(duration), negativePrompt: negativePromptOf(request) };
  if (job === 't2v') {
    const aspectRatio = oneOf(klingTextRatios, request.aspectRatio, '16:9');
    return { ...shared, extra: { ...extra, sound, aspectRatio } };
  }
  return {
    ...shared,
    image_url: first(images, '可灵 图生视频需要至少 1 张图片'),
    last_frame: images[1],
    extra: { ...extra, sound: isTurbo(model) ? undefined : sound },
  };
}

export function buildKlingGatewayTaskBody(run: KlingRun): Record<string, unknown> {
  if (run.route.job === 'motion') return motionBody(run);
  return run.route.job === 'edit' ? editBody(run) : generationBody(run);
}
