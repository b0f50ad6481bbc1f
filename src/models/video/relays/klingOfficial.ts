/*
 * Builds the bodies for Kling's text, image and omni routes and submits them, then polls the tasks
 * that result. The three starters gather the fields of their route, and a shared `submit` adds the
 * common ones and gives the task a scope that names the route. Polling reads the route back from
 * that scope, so the scope's spelling and the route names must change together. Pictures for the
 * image route are sent as encoded frames, while omni references are hosted first.
 */
import { isWebAddress } from '@/common/webAddress';
import { productBase } from '../../contract/endpoints';
import type { ModelRequest } from '../../contract/generationParams';
import { durationWithin, nonEmpty, ratioOf, referencesOf, required } from '../../contract/requestFields';
import { stripTaskScope, taskScopeOf } from '../../contract/taskIds';
import { upstreamName } from '../../contract/upstreamName';
import type { VideoAdapter } from '../../contract/videoAdapter';
import { firstText } from '../../tasks/readFields';
import { pollRelayedTask } from '../../tasks/relayPoll';
import { hostReferences } from '../hostReferences';
import { submitVideo } from '../submitVideo';
import { klingOfficialModels, klingOmniModels } from '../upstreamModels';
import { encodeKlingFrames } from './klingFrames';

/**
 * A model listed here takes a range that starts at 3 seconds and ends at its value. Other models
 * get either 5 or 10.
 */
const longestSeconds: Record<string, number> = { 'kling-v3': 15, 'kling-v3-omni': 15, 'kling-video-o1': 10 };

/** The length that a model of Kling's own routes can make, next to the asked one. */
function klingDurationFor(model: string, duration: number | undefined): number {
  const longest = longestSeconds[model];
  // A duration of 0 counts as not given.
  if (longest) return durationWithin(duration || undefined, [3, longest]);
  // An unlisted model that is asked for 8 seconds gets 5, as only exactly 10 gives 10.
  return duration === 10 ? 10 : 5;
}

/** A task's scope is "kling-" and the route that made it, which is also the one to ask. */
type Route = 'text2video' | 'image2video' | 'omni-video';

const routeUrl = (endpoint: string | undefined, route: string) =>
  `${productBase(endpoint)}/kling/v1/videos/${route}`;

function submit(route: Route, request: ModelRequest, fields: object): Promise<string> {
  const { model, mode = 'std', duration } = request;
  // `fields` is spread last so that a route can override the defaults, as omni does with
  // `multi_shot`. The duration goes out as a string.
  const body = {
    model_name: upstreamName(model),
    mode,
    duration: String(klingDurationFor(model, duration)),
    multi_shot: false,
    callback_url: '',
    external_task_id: '',
    ...fields,
  };
  return submitVideo(request, { url: routeUrl(request.apiEndpoint, route), body, scope: `kling-${route}` });
}

const poll: VideoAdapter['pollResult'] = (taskId, apiKey, endpoint, onProgress) => {
  // The scope `kling-image2video` gives the route `image2video`. The scope is then stripped from
  // the id, because the service knows only its own part.
  const url = routeUrl(endpoint, taskScopeOf(taskId).replace('kling-', ''));
  return pollRelayedTask(`${url}/${encodeURIComponent(stripTaskScope(taskId))}`, apiKey, onProgress, {
    readFailure: reply => firstText(reply, ['data.task_status_msg']),
  });
};

/** The most characters that the service takes for one shot. */
export const longestShotText = 512;

/** The service ties words to references only by marks of its own. */
export const withMarks = (text: string) =>
  text.replace(/@图片(\d+)/g, '<<<image_$1>>>').replace(/@视频(\d+)/g, '<<<video_$1>>>');

/**
 * Anything but `true` or `'on'`, a missing value included, means off.
 */
const soundOf = ({ sound }: ModelRequest) => (sound === true || sound === 'on' ? 'on' : 'off');

/**
 * Model ids that contain `v2` get no `cfg_scale`, even when the request has one.
 */
const wording = ({ model, prompt, negativePrompt = '', cfgScale }: ModelRequest) => ({
  prompt,
  negative_prompt: negativePrompt,
  cfg_scale: model.includes('v2') ? undefined : cfgScale,
});

const startKlingText2Video = (request: ModelRequest) =>
  submit('text2video', request, {
    ...wording(request),
    sound: soundOf(request),
    aspect_ratio: ratioOf(request.aspectRatio),
  });

async function startKlingImage2Video(request: ModelRequest): Promise<string> {
  const { model, mode, taskType, voiceIds = [] } = request;
  const [image, tail] = referencesOf(request).images;
  const first = required(image, 'Kling 图生视频需要选择一张参考图');
  // The tail counts only for a first-and-last-frame task, and `kling-v2-5-turbo` takes it only in
  // `pro` mode. In `std` mode that model's tail is left out without an error, and the first frame
  // isn't measured.
  const hasTail = taskType === 'FIRST_LAST_FRAME' && (model !== 'kling-v2-5-turbo' || mode === 'pro');
  // For other models the sound and voice fields are left out altogether, rather than sent as off.
  const hasSound = model.includes('v2-6') || model === 'kling-v3';
  return submit('image2video', request, {
    ...wording(request),
    ...(await encodeKlingFrames(first, hasTail ? tail : undefined)),
    static_mask: '',
    ...(hasSound && {
      sound: soundOf(request),
      voice_list: nonEmpty(voiceIds.map(voice_id => ({ voice_id }))),
    }),
  });
}

const silentModels = ['kling-video-o1'];

async function startKlingOmni(request: ModelRequest): Promise<string> {
  const { prompt, multiPrompt: shots, referenceVideoType = 'feature', keepOriginalSound } = request;
  const given = referencesOf(request);
  // A `base` video is the single film to work on, so only the first is kept. Audio is emptied
  // here, before hosting, so none of it is uploaded.
  const sent = {
    ...given,
    videos: referenceVideoType === 'base' ? given.videos.slice(0, 1) : given.videos,
    audios: [],
  };
  const { images, videos } = await hostReferences(sent, request.onPhase);
  // The check comes after hosting, since that step may have replaced the given addresses. It
  // passes when there are no videos.
  if (!videos.every(isWebAddress)) throw new Error('Kling Omni 的参考视频必须是可直接访问的 http(s) URL');
  const asReference = (video_url: string) => ({
    video_url,
    refer_type: referenceVideoType,
    keep_original_sound: keepOriginalSound === true || keepOriginalSound === 'yes' ? 'yes' : 'no',
  });
  // The service refuses any other length than the sum of the shots.
  const duration = shots?.reduce((sum, shot) => sum + Number(shot.duration), 0) ?? request.duration;
  // Shots of 3 and 4 seconds replace the asked duration with 7, and `submit` still runs that sum
  // through `klingDurationFor`. With shots, the single prompt is left out and each shot carries
  // its own, with its marks translated.
  return submit(
    'omni-video',
    { ...request, duration },
    {
      multi_shot: Boolean(shots),
      ...(shots
        ? {
            shot_type: 'customize',
            multi_prompt: shots.map(shot => ({ ...shot, prompt: withMarks(shot.prompt) })),
          }
        : { prompt: withMarks(prompt) }),
      // Beside a film, and with the model that makes none, the service refuses it.
      sound: videos.length === 0 && !silentModels.includes(request.model) ? soundOf(request) : 'off',
      aspect_ratio: ratioOf(request.aspectRatio),
      image_list: nonEmpty(images.map(image_url => ({ image_url }))),
      video_list: nonEmpty(videos.map(asReference)),
    },
  );
}

/** Kling's own routes, as the product's gateway relays them. */
export const klingOfficial: VideoAdapter = {
  modelIds: klingOfficialModels,
  taskScopes: ['kling-text2video', 'kling-image2video'],
  callApi: request =>
    (request.taskType === 'TXT2VID' ? startKlingText2Video : startKlingImage2Video)(request),
  pollResult: poll,
};

/**
 * Shares the poller with the other adapter, which works because the route is read from the task's
 * scope.
 */
export const klingOmni: VideoAdapter = {
  modelIds: klingOmniModels,
  taskScopes: ['kling-omni-video'],
  callApi: startKlingOmni,
  pollResult: poll,
};
