import { createLog } from '@/common/log';
import { runMediaJob } from '@/models/media/runMediaJob';
import { persistLibraryMedia, persistMediaBytes } from '@/storage/assets/persistMedia';
import { type PixelSize, readImageBlobSize } from '@/storage/media/naturalSize';
import { fitOutputSize, type ImageOutputJob, type ImagePlanInfo } from '@/storage/media/output/imagePlan';
import { renderImagePlan } from '@/storage/media/output/renderImagePlan';
import type { ToolPicture } from './records';

const log = createLog('imageTools');

/** The largest picture that the gateways accept. */
export const maxPictureBytes = 30 * 1024 * 1024;

/** The longest edge of a sent picture, as no image model uses more. */
const maxSentEdge = 4096;

/** Stores a tool's picture and answers its asset address. */
export const storePicture = async (picture: ToolPicture): Promise<string> =>
  typeof picture === 'string'
    ? persistLibraryMedia(picture, 'image')
    : (await persistMediaBytes(await picture.arrayBuffer(), 'image', picture.type)).url;

function resized(info: ImagePlanInfo, type: string): ImageOutputJob {
  const { width, height, scale } = fitOutputSize(info.width, info.height, maxSentEdge);
  const isJpeg = type === 'image/jpeg';
  return {
    width,
    height,
    matrix: { a: scale, d: scale },
    type,
    ...(isJpeg && { quality: 0.92, background: '#fff' }),
  };
}

/** Keeps a picture within the limit. As a JPEG a camera's picture is far smaller, and no model sees the difference. */
const withinLimit = async (picture: Blob) =>
  picture.size <= maxPictureBytes || picture.type === 'image/jpeg'
    ? picture
    : renderImagePlan(picture, { plan: info => resized(info, 'image/jpeg') });

export interface SentPicture {
  /** The picture as a data URL. */
  url: string;
  size: PixelSize;
}

/** Reads the picture that a run changes, in a form that the gateway accepts, and its original size. */
export async function readMainPicture(picture: ToolPicture): Promise<SentPicture> {
  const original = await renderImagePlan(picture, { plan: () => undefined });
  const size = await readImageBlobSize(original);
  const fitted = await renderImagePlan(original, {
    plan(info) {
      const isSmall = Math.max(info.width, info.height) <= maxSentEdge;
      return isSmall ? undefined : resized(info, info.type === 'image/jpeg' ? info.type : 'image/png');
    },
  }).catch(error => {
    log.warn('主图缩放失败，按原图发送：', error);
    return original;
  });
  return { url: await runMediaJob('dataUrl', await withinLimit(fitted)), size };
}

interface ExtraPictures {
  pictures: readonly ToolPicture[];
  /**
   * The message if a picture can't be read, which ends the run. Without a message the run goes on without that picture.
   */
  unreadable?: string;
}

/** Reads the further pictures of a run. If the prompt numbers them, none may be missing. */
export async function readExtraPictures({ pictures, unreadable }: ExtraPictures): Promise<string[]> {
  const urls: string[] = [];
  for (const [index, picture] of pictures.entries()) {
    const read = await renderImagePlan(picture, { plan: () => undefined })
      .then(withinLimit)
      .catch(error => {
        if (unreadable) throw new Error(unreadable, { cause: error });
        log.warn('附加参考图转换失败，已跳过：', error);
      });
    if (!read) continue;
    if (read.size > maxPictureBytes) {
      const megabytes = Math.round(read.size / 1024 / 1024);
      throw new Error(`第 ${index + 1} 张参考图过大（${megabytes}MB），请换用更小的图片`);
    }
    urls.push(await runMediaJob('dataUrl', read));
  }
  return urls;
}
