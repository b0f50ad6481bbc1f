/*
 * Submits Vidu tasks through the gateway and polls them. The task type decides the route, the
 * number of pictures allowed and the extra fields, which are laid over a common body. The pictures
 * are hosted between two passes over that decision: the first refuses bad input, the second builds
 * the fields from the hosted addresses.
 */
import { productBase } from '../../contract/endpoints';
import type { ModelRequest } from '../../contract/generationParams';
import { lowerSize, ratioOf, referencesOf, seedOf } from '../../contract/requestFields';
import { stripTaskScope } from '../../contract/taskIds';
import { upstreamName } from '../../contract/upstreamName';
import type { VideoAdapter } from '../../contract/videoAdapter';
import { firstText } from '../../tasks/readFields';
import { pollRelayedTask } from '../../tasks/relayPoll';
import { withHostedImages } from '../hostReferences';
import { wholeSeconds } from '../seedance/bodies';
import { submitVideo } from '../submitVideo';
import { viduRelayModels } from '../upstreamModels';

const scope = 'vidu';

/** The route that a task type takes, and what that adds to the body. */
function routeOf(request: ModelRequest): [route: string, fields: object] {
  const { model, taskType, voiceIds = [] } = request;
  const { images } = referencesOf(request);
  // A value that isn't a boolean is left out rather than converted.
  const audio = typeof request.audio === 'boolean' ? request.audio : undefined;
  if (taskType === 'FIRST_LAST_FRAME') {
    if (images.length !== 2) throw new Error(`${model} first-last-frame mode requires 2 images`);
    return ['start-end2video', { images, audio }];
  }
  if (taskType === 'FIRST_FRAME' || taskType === 'IMG2VID') {
    if (images.length !== 1) throw new Error(`${model} first-frame mode requires 1 image`);
    // A voice is sent only along with audio.
    return ['img2video', { images, audio, voice_id: audio ? voiceIds[0] : undefined }];
  }
  // Other task types end up as text to video, where the audio flag travels as `bgm`.
  if (taskType !== 'MULTI_REF') return ['text2video', { bgm: audio }];
  if (images.length < 1 || images.length > 7) throw new Error(`${model} multi-ref mode supports 1-7 images`);
  const subjects = images.map((image, place) => ({
    id: `subject${place + 1}`,
    images: [image],
    voice_id: voiceIds[place],
  }));
  const prompt = request.prompt.replace(/@图片(\d+) ?/g, (written, number) =>
    subjects[number - 1] ? `@subject${number} ` : written,
  );
  // A subject that the prompt doesn't mention isn't shown.
  const mentions = subjects.map(({ id }) => `@${id}`).filter(mention => !prompt.includes(`${mention} `));
  return ['reference2video', { subjects, audio, prompt: [...mentions, prompt.trim()].join(' ').trim() }];
}

/** Vidu's own routes, as the product's gateway relays them. */
export const viduRelay: VideoAdapter = {
  modelIds: viduRelayModels,
  taskScopes: [scope],
  async callApi(request) {
    // Run on the unhosted request first, so that a wrong number of pictures throws before anything
    // is uploaded.
    const [route] = routeOf(request);
    const [, fields] = routeOf(await withHostedImages(request));
    // A seed of 0 is left out, like a missing one.
    const body = {
      model: upstreamName(request.model),
      prompt: request.prompt,
      watermark: false,
      duration: wholeSeconds(request.duration),
      seed: seedOf(request.seed) || undefined,
      resolution: lowerSize(request.videoSize),
      aspect_ratio: ratioOf(request.aspectRatio),
      ...fields,
    };
    const url = `${productBase(request.apiEndpoint)}/ent/v2/${route}`;
    return submitVideo(request, {
      url,
      body,
      scope,
      idPaths: ['task_id', 'id'],
      noTaskText: 'VIDU API did not return a task ID',
    });
  },
  pollResult(taskId, apiKey, endpoint, onProgress) {
    const url = `${productBase(endpoint)}/ent/v2/tasks/${encodeURIComponent(stripTaskScope(taskId))}/creations`;
    return pollRelayedTask(url, apiKey, onProgress, {
      videoPaths: ['creations.0.url'],
      readFailure: reply => firstText(reply, ['err_code']),
    });
  },
};
