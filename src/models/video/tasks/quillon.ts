/*
 * Builds the gateway task for four jobs: text, one picture, several references, or the edit of a
 * source video. The route picks the job from the task type and the number of pictures, `prepare`
 * checks and hosts the media, and the body is then built from the hosted addresses.
 */
import { durationWithin, lowerSize, nonEmpty, oneOf, required, seedOf } from '../../contract/requestFields';
import { checkImageSize } from '../../media/mediaLimits';
import { createGatewayTaskAdapter, type GatewayTaskRun } from '../gatewayTaskAdapter';
import { hostAndMeasureSource } from '../hostReferences';
import { type JobRoute, routeByTask } from '../jobRoute';
import { quillonModels } from '../upstreamModels';

function quillonBody({ request, route, references: { images, videos } }: GatewayTaskRun<JobRoute>) {
  // A prompt of blanks counts as missing, so the jobs that need one refuse it, while a picture can
  // go without.
  const prompt = request.prompt.trim() ? request.prompt : undefined;
  const resolution = oneOf(['720p', '1080p'], lowerSize(request.videoSize), '1080p');
  const aspectRatio = oneOf(['16:9', '9:16', '1:1', '4:3', '3:4'], request.aspectRatio, '16:9');
  const duration = durationWithin(request.duration, [3, 15]);
  const shared = { resolution, seed: seedOf(request.seed, 2 ** 31 - 1) };
  // The length is sent twice, as a number and inside `extra` as text: 8 gives 8 and '8'.
  const body = { prompt, resolution, duration, extra: { ...shared, duration: String(duration) } };
  const withRatio = { ...body, aspect_ratio: aspectRatio, extra: { ...body.extra, aspectRatio } };
  switch (route.job) {
    case 'i2v':
      return { ...body, image_url: required(images[0], 'Quillon1.0 图生视频需要 1 张图片') };
    case 'r2v': {
      const reference_images = required(nonEmpty(images, 9), 'Quillon1.0 参考生视频需要至少 1 张参考图');
      return { ...withRatio, reference_images, prompt: required(prompt, 'Quillon1.0 参考生视频需要提示词') };
    }
    // Starts from `shared` and not from `body`, so neither length nor ratio is sent for an edit.
    case 'edit':
      return {
        video_url: required(videos[0], 'Quillon1.0 视频编辑需要 1 个源视频'),
        prompt: required(prompt, 'Quillon1.0 视频编辑需要提示词（如：将图片中的元素添加到视频中）'),
        resolution,
        reference_images: nonEmpty(images, 5),
        extra: { ...shared, imageUrls: nonEmpty(images, 5) },
      };
    default:
      return { ...withRatio, prompt: required(prompt, 'Quillon1.0 文生视频需要提示词') };
  }
}

export const quillon = createGatewayTaskAdapter<JobRoute>({
  modelIds: Object.keys(quillonModels),
  route: (request, { images }) => routeByTask(quillonModels, request, images.length),
  billsSource: true,
  body: quillonBody,
  async prepare({ onPhase }, references, { job }) {
    const [frame] = references.images;
    // Checked before hosting, so an unfit picture is not uploaded. A missing one passes here and
    // is refused in `quillonBody`.
    if (job === 'i2v' && frame)
      await checkImageSize(frame, 'Quillon1.0 图生视频参考图', { minEdge: 300, maxRatio: 2.5 });
    return hostAndMeasureSource(references, onPhase);
  },
});
