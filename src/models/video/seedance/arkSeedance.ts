/*
 * Submits Seedance tasks to the Ark platform with the user's own key and polls them. Spare
 * references are dropped and durations checked first, then the references are hosted in the way
 * that the endpoint calls for, and the task is ordered under the first model name that the
 * platform knows. At home, references go through the common hosting; overseas, they go into the
 * user's bucket or, for faces, its portrait library. Checks come before uploads on both ways.
 */
import { errorCode } from '@/common/errors';
import { lendObjectUrl } from '@/storage/media/assetBytes';
import { orderUnderKnownName } from '../../ark/modelNames';
import { arkModelForModeration, isContentModerationOn } from '../../ark/moderation';
import {
  describeOverseasTosConfigGap,
  isInOverseasBucket,
  readOverseasTosConfig,
  uploadToOverseasTos,
} from '../../ark/overseasStorage';
import { ensurePortraitAsset } from '../../ark/portraitAssets';
import { arkBase } from '../../contract/endpoints';
import type { ModelRequest } from '../../contract/generationParams';
import { type ReferenceLists, referencesOf, required } from '../../contract/requestFields';
import { stripTaskScope } from '../../contract/taskIds';
import { upstreamName } from '../../contract/upstreamName';
import type { VideoAdapter } from '../../contract/videoAdapter';
import { fitPicture } from '../../media/fitPicture';
import { isGatewayAsset, needsHosting } from '../../media/hosting';
import { mediaUrlToBlob } from '../../media/loadMedia';
import { validateArkMedia } from '../../media/mediaLimits';
import type { UploadKind } from '../../media/uploadService';
import { wrapError } from '../../transport/wrapError';
import { hostReferences } from '../hostReferences';
import { submitVideo } from '../submitVideo';
import { arkSeedanceModels, seedancePictures } from '../upstreamModels';
import { pollArkTask } from './arkTask';
import { buildArkSeedanceBody } from './bodies';
import { withoutSpareReferences } from './prepareReferences';
import { checkReferenceDurations, durationLimitsOf } from './referenceDurations';

const scope = 'volcengine';
const assetTypes = { image: 'Image', video: 'Video', audio: 'Audio' } as const;

const tasksUrl = (endpoint?: string) => `${arkBase(endpoint)}/contents/generations/tasks`;
/**
 * A request without an endpoint gets the default base and so counts as home.
 */
const isOverseas = ({ apiEndpoint }: ModelRequest) => arkBase(apiEndpoint) !== arkBase();

/** A reference as the platform takes it. What it would refuse is refused here, before anything is uploaded. */
async function readReference(url: string, kind: UploadKind, longestSec?: number): Promise<Blob> {
  const file = await mediaUrlToBlob(url);
  // A picture is fitted before it is validated, so the limits are applied to what would be sent
  // and not to the original.
  const medium = kind === 'image' ? await fitPicture(file, seedancePictures) : file;
  // The fitted picture is a new blob and needs an address of its own. Video and audio keep theirs,
  // with a `revoke` that does nothing.
  const shown = kind === 'image' ? lendObjectUrl(medium) : { url, revoke() {} };
  // The lent address is given back whether the check passes or throws. Otherwise the blob would
  // stay in memory.
  await validateArkMedia(shown.url, medium, kind, { longestSec }).finally(shown.revoke);
  return medium;
}

/** The home platform reads what lies on the web, and measures it itself. */
async function hostAtHome({ model, onPhase }: ModelRequest, references: ReferenceLists) {
  const { maxSingleSec } = durationLimitsOf(model);
  const kinds = { image: references.images, video: references.videos, audio: references.audios };
  for (const [kind, urls] of Object.entries(kinds) as [UploadKind, string[]][]) {
    // Only the check matters here, and the blob is dropped. References are read one after another,
    // so the first bad one stops the run before `hostReferences` uploads anything.
    for (const url of urls.filter(needsHosting)) await readReference(url, kind, maxSingleSec);
  }
  return hostReferences(references, onPhase, { images: { fit: seedancePictures } });
}

/** The overseas platform reads only the user's own bucket, and real faces only from its portrait library. */
async function hostOverseas({ containsFace, onPhase, model }: ModelRequest, references: ReferenceLists) {
  const { maxSingleSec: longestSec } = durationLimitsOf(model);
  // Without references no bucket is needed, so a request of text alone works with no storage
  // configured.
  if (Object.values(references).every(list => list.length === 0)) return references;
  const tosConfig = required(readOverseasTosConfig(), describeOverseasTosConfigGap());
  const upload = (blob: Blob) => uploadToOverseasTos(blob, tosConfig);
  // This is falsy unless the request says that it contains a face, and the steps below branch on
  // it.
  const portrait = containsFace && {
    groupId: required(
      tosConfig.portraitGroupId,
      '开启「含人脸」后，海外域名需在设置中配置 TOS 对象存储与虚拟人像资产组 ID（设置 → 火山方舟）',
    ),
    tosConfig,
    skipModeration: !isContentModerationOn(),
  };
  if (portrait) onPhase?.({ kind: 'review' });

  async function host(url: string, kind: UploadKind): Promise<string> {
    // A gateway asset passes as it is. A file already in the bucket is reused only without a
    // portrait, because a face must still go through the library.
    if (isGatewayAsset(url) || (!portrait && isInOverseasBucket(url, tosConfig))) return url;
    // With a portrait, the model's limit for a single clip isn't applied.
    const medium = await readReference(url, kind, portrait ? undefined : longestSec);
    // `upload` is handed over as a function, which leaves it to the portrait step when to call it.
    return portrait ? ensurePortraitAsset(medium, portrait, upload, assetTypes[kind]) : upload(medium);
  }
  // Uploads run side by side, but the answers keep the order of the input, so numbered references
  // in a prompt still point at the same media.
  const hostAll = (urls: string[], kind: UploadKind) => Promise.all(urls.map(url => host(url, kind)));
  const [images, videos, audios] = await Promise.all([
    hostAll(references.images, 'image'),
    hostAll(references.videos, 'video'),
    hostAll(references.audios, 'audio'),
  ]);
  return { images, videos, audios };
}

/**
 * A model that isn't in the table is its own only candidate.
 */
function candidatesFor(request: ModelRequest): string[] {
  const { domestic, overseas } = arkSeedanceModels[request.model] ?? {
    domestic: [request.model],
    overseas: [request.model],
  };
  // Overseas names take one more step than domestic ones: the moderation setting can influence the
  // name that is sent.
  if (isOverseas(request)) return overseas.map(name => arkModelForModeration(upstreamName(name)));
  return domestic.map(upstreamName);
}

/**
 * The body is built anew for each name tried, since the name is part of it.
 */
const submit = (request: ModelRequest, names: string[]) =>
  orderUnderKnownName(names, name =>
    submitVideo(request, {
      url: tasksUrl(request.apiEndpoint),
      body: buildArkSeedanceBody(request, name),
      scope,
      idPaths: ['id', 'task_id'],
      noTaskText: '火山方舟 Seedance 未返回任务 ID',
    }),
  );

/** Replaces the advice about faces: the domestic service has no review for them, so only another reference helps. */
function withoutFaceAdvice(error: unknown): never {
  // The error's code decides, in any letter case, and not its message. An error without a code is
  // rethrown unchanged.
  const isFace = /PrivacyInformation/i.test(errorCode(error) ?? '');
  throw isFace ? wrapError(error, '参考素材里疑似有真实人物的面孔，请更换素材后重试') : error;
}

/** Seedance on the Ark platform itself, with the user's own key. */
export const arkSeedance: VideoAdapter = {
  modelIds: Object.keys(arkSeedanceModels),
  taskScopes: [scope],
  async callApi(given) {
    // Has to come first, so that references the task doesn't use are neither measured nor
    // uploaded.
    const request = withoutSpareReferences(given);
    const candidates = candidatesFor(request);
    const references = referencesOf(request);
    const limits = durationLimitsOf(request.model);
    // Both duration checks run on the given addresses, so clips that are too long fail before
    // hosting starts.
    await checkReferenceDurations(references.videos, 'video', undefined, limits);
    await checkReferenceDurations(references.audios, 'audio', undefined, limits);
    const { images, videos, audios } = await (isOverseas(request)
      ? hostOverseas(request, references)
      : hostAtHome(request, references));
    // The hosted addresses replace the given ones, and the body is built from this copy.
    const hosted = { ...request, referenceImages: images, referenceVideos: videos, referenceAudios: audios };
    const submitted = submit(hosted, candidates);
    // Overseas errors keep their own text, since a portrait library does exist there.
    return isOverseas(request) ? submitted : submitted.catch(withoutFaceAdvice);
  },
  // The scope is cut from the id before the platform is asked.
  pollResult: (taskId, apiKey, endpoint, onProgress) =>
    pollArkTask(tasksUrl(endpoint), stripTaskScope(taskId), apiKey, onProgress),
};
