/*
 * Makes videos from text, a picture, a pair of frames or references, for two families of models
 * that differ in length, sound and fields. The family is read from the upstream name in the route,
 * so the route must be settled before the body is built. Pictures are hosted first, and those
 * meant as references are also checked.
 */
import { durationWithin, lowerSize, nonEmpty, oneOf, ratioOf, required } from '../../contract/requestFields';
import { checkImageSize } from '../../media/mediaLimits';
import { createGatewayTaskAdapter, type GatewayTaskRun } from '../gatewayTaskAdapter';
import { atMost, hostReferences } from '../hostReferences';
import { type JobRoute, routeByTask } from '../jobRoute';
import { viduModels } from '../upstreamModels';

const ratios = ['16:9', '9:16', '1:1', '4:3', '3:4'];

/** Q2 makes background music, not sound, and shorter videos. */
const makesMusic = ({ model }: JobRoute) => model.startsWith('vidu-q2');

/**
 * The bounds depend on family and job: 'vidu-q2-pro-se' allows 1 to 8, 'vidu-q2-pro-r2v' 1 to 10,
 * and 'vidu-q3-r2v' 3 to 16.
 */
function lengthsOf(route: JobRoute): [number, number] {
  if (makesMusic(route)) return [1, route.job === 'se' ? 8 : 10];
  return [route.job === 'r2v' ? 3 : 1, 16];
}

function buildViduGatewayTaskBody({
  request,
  route,
  references: { images, videos },
}: GatewayTaskRun<JobRoute>) {
  const resolution = lowerSize(request.videoSize) ?? '720p';
  const duration = durationWithin(request.duration, lengthsOf(route));
  const hasSound = request.audio === true;
  const body = { prompt: request.prompt, duration, resolution };
  // The same wish for sound goes out under another key for each family: 'bgm' for Q2, 'audio' for
  // the rest.
  const extra = { resolution, duration: String(duration), [makesMusic(route) ? 'bgm' : 'audio']: hasSound };
  const movement = { movementAmplitude: 'auto' };
  switch (route.job) {
    // Requiring the second picture is enough, since a list that has a second has a first.
    case 'se': {
      const lastImageUrl = required(images[1], 'VIDU 首尾帧需要首帧和尾帧 2 张图片');
      return {
        ...body,
        image_url: images[0],
        extra: { ...extra, ...movement, firstImageUrl: images[0], lastImageUrl },
      };
    }
    case 'i2v': {
      const image_url = required(images[0], 'VIDU 图生视频需要至少 1 张图片');
      return { ...body, image_url, extra: { ...extra, ...(makesMusic(route) && movement) } };
    }
    case 'r2v': {
      const reference_images = required(nonEmpty(images, 7), 'VIDU 参考图生视频需要至少 1 张参考图');
      const frame = { resolution, aspectRatio: ratioOf(request.aspectRatio) };
      // Q2 can take up to two videos beside the pictures. The other family gets pictures alone,
      // with its sound setting as the text 'true' or 'false'. Both build `extra` anew from
      // `frame`, so 'bgm' is not sent here.
      return makesMusic(route)
        ? {
            ...body,
            reference_images,
            reference_videos: nonEmpty(videos, 2),
            extra: { ...frame, ...movement },
          }
        : { ...body, reference_images, extra: { ...frame, duration, audio: String(hasSound) } };
    }
    default:
      return {
        ...body,
        extra: { ...extra, style: 'general', aspectRatio: oneOf(ratios, request.aspectRatio, '16:9') },
      };
  }
}

export const vidu = createGatewayTaskAdapter<JobRoute>({
  modelIds: Object.keys(viduModels),
  route: (request, { images }) => routeByTask(viduModels, request, images.length),
  body: buildViduGatewayTaskBody,
  async prepare({ onPhase }, references, { job }) {
    if (job !== 'r2v') return { references: await hostReferences(references, onPhase) };
    // All pictures are checked before the first is hosted, so a single unfit one stops the order
    // without uploads.
    await Promise.all(
      references.images.map(url => checkImageSize(url, '参考图', { minEdge: 128, maxRatio: 4 })),
    );
    return {
      references: await hostReferences(references, onPhase, { images: atMost(50, '参考图不能超过50M') }),
    };
  },
});
