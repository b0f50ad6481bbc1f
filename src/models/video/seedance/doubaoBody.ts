import type { ModelRequest } from '../../contract/generationParams';
import { lowerSize, ratioOf, referencesOf, seedOf } from '../../contract/requestFields';
import { upstreamName } from '../../contract/upstreamName';
import { wholeSeconds } from './bodies';
import { type ContentItem, frameItems, imageItem, textItem } from './content';

/** The older models read their settings as flags behind the prompt. */

const lite = 'doubao-seedance-1-0-lite-i2v-250428';
const withSound = 'doubao-seedance-1-5-pro-251215';

const firstLastFrameModels = [lite, withSound, 'doubao-seedance-1-0-pro-250528'];

function imageItems(request: ModelRequest, isReferenceMode: boolean): ContentItem[] {
  const { model, taskType, videoSize } = request;
  const { images } = referencesOf(request);
  const [first] = images;
  if (model === lite && !first) throw new Error(`${model} 需要至少 1 张图片`);
  if (isReferenceMode) {
    if (images.length > 4) throw new Error(`${model} 的参考图模式最多支持 4 张图片`);
    if (lowerSize(videoSize) === '1080p') throw new Error(`${model} 的参考图模式不支持 1080p`);
    return images.map(image => imageItem(image, 'reference_image'));
  }
  if (taskType === 'FIRST_LAST_FRAME') {
    if (!firstLastFrameModels.includes(model)) throw new Error(`${model} 不支持首尾帧视频`);
    return frameItems(images, `${model} 的首尾帧模式需要 2 张图片`);
  }
  if ((taskType === 'FIRST_FRAME' || taskType === 'IMG2VID') && images.length > 1) {
    throw new Error(`${model} 的首帧模式仅支持 1 张图片`);
  }
  return first ? [imageItem(first)] : [];
}

function promptWithFlags(request: ModelRequest, isReferenceMode: boolean): string {
  const flags: [name: string, value: string | number | false | undefined][] = [
    ['resolution', lowerSize(request.videoSize)],
    ['ratio', ratioOf(request.aspectRatio)],
    ['duration', wholeSeconds(request.duration)],
    ['camera_fixed', isReferenceMode ? undefined : false],
    ['watermark', false],
    ['seed', seedOf(request.seed)],
  ];
  const given = flags.filter(([, value]) => value !== undefined).map(([name, value]) => `--${name} ${value}`);
  return [request.prompt.trim(), ...given].filter(Boolean).join(' ');
}

export function buildDoubaoSeedanceBody(request: ModelRequest) {
  const { model, taskType, audio } = request;
  const isReferenceMode = model === lite && taskType === 'MULTI_REF';
  const images = imageItems(request, isReferenceMode);
  return {
    model: upstreamName(model),
    content: [textItem(promptWithFlags(request, isReferenceMode)), ...images],
    ...(model === withSound && { generate_audio: typeof audio === 'boolean' ? audio : true }),
  };
}
