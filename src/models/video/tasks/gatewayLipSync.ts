/*
 * Finds the faces in a video and then makes one of them speak a given audio, as two paid tasks on
 * the gateway. The first step yields a session id and a list of faces, and the second needs that
 * session id with the id of one face. Submitting answers a task id at once, and waiting for the
 * film is a separate call. Nothing is remembered between the steps, so the caller carries the ids
 * from one to the next.
 */
import { isRecord } from '@/common/isRecord';
import { makerBase } from '../../contract/endpoints';
import type { LipSyncSettings, OnPhase, OnProgress } from '../../contract/generationParams';
import { upstreamName } from '../../contract/upstreamName';
import { hostReferenceMedia } from '../../media/hosting';
import { pollGatewayTask, pollGatewayTaskUrl, submitGatewayTask } from '../../tasks/gatewayTask';
import { firstText, parseJson } from '../../tasks/readFields';
import { TaskFailedError } from '../../tasks/taskFailedError';
import type { Payment } from '../../transport/gateway';
import { asClientResult } from '../clientResult';
import { atMost } from '../hostReferences';
import { klingLipSyncModels, taskCategories } from '../upstreamModels';

interface Call extends Payment {
  apiEndpoint?: string;
  onPhase?: OnPhase;
}

interface LipSyncOrder extends Call, LipSyncSettings {
  audioUrl: string;
  faceImageUrl: string;
  sessionId: string;
  faceId: string;
}

/**
 * Takes `apiEndpoint` out of the call and hands on the other fields as the payment, so at run time
 * whatever else the caller's object holds goes along too.
 */
const submit = ({ apiEndpoint, ...payment }: Call, category: string, body: Record<string, unknown>) =>
  submitGatewayTask(makerBase(apiEndpoint), payment, category, body);

type Asking = Pick<Call, 'apiKey' | 'apiEndpoint'>;

/** Has the faces of a film looked for, which is paid for. Answers the task's id. */
export async function orderFaces({ videoUrl, ...call }: Call & { videoUrl: string }): Promise<string> {
  const hosting = {
    ...atMost(100, '对口型视频不能超过 100MB'),
    kind: 'video' as const,
    onPhase: call.onPhase,
  };
  // One address goes in, so the first one that comes back is the hosted video. The task is ordered
  // after this, so a failed upload costs no order.
  const [video_url] = await hostReferenceMedia([videoUrl], hosting);
  return submit(call, 'video-tools', { model: upstreamName(klingLipSyncModels.identify), video_url });
}

/**
 * Needs just the task's id and the key, so a caller who kept the id can wait again without a
 * second order. Unlike the client's methods it throws on failure.
 */
export async function awaitFaces(taskId: string, { apiKey, apiEndpoint }: Asking) {
  const { results = [] } = await pollGatewayTask(makerBase(apiEndpoint), apiKey, taskId, 'video');
  // Each result carries JSON as text, and one record may hold the session while others hold faces.
  // Records {"session_id":"s1"} and {"face_id":0} together give session "s1" and one face with id
  // "0".
  const found = results.map(({ text = '' }) => parseJson(text)).filter(isRecord);
  const session_id = found.map(one => firstText(one, ['session_id'])).find(Boolean);
  if (!session_id) throw new TaskFailedError('网关未返回识脸数据（缺少 session_id）');
  // Compares with undefined and null because 0 is a valid id that a plain truth test would drop.
  // With a session but no faces the list is empty, which is no error.
  const faces = found
    .filter(({ face_id }) => face_id !== undefined && face_id !== null)
    .map(face => ({
      face_id: String(face.face_id),
      face_image: String(face.face_image ?? ''),
      start_time: Number(face.start_time) || 0,
      end_time: Number(face.end_time) || 0,
    }));
  return { session_id, faces };
}

/** Kling's lip-sync on the maker's gateway: first the faces of a video are found, then one of them speaks. Never throws. */
export const GatewayLipSyncClient = {
  identifyFace: (call: Call & { videoUrl: string }) =>
    asClientResult(async () => awaitFaces(await orderFaces(call), call)),

  createLipSync: (order: LipSyncOrder) =>
    asClientResult(async () => {
      const { sessionId, faceId, soundVolume, originalAudioVolume, onPhase } = order;
      const hosting = { ...atMost(5, '对口型音频不能超过 5MB'), kind: 'audio' as const, onPhase };
      const [audio_url] = await hostReferenceMedia([order.audioUrl], hosting);
      // Times go out as whole numbers, so 1500.6 becomes 1501. The volumes pass unchanged.
      const extra = {
        sessionId,
        faceId,
        soundStartTime: Math.round(order.soundStartTime),
        soundEndTime: Math.round(order.soundEndTime),
        soundInsertTime: Math.round(order.soundInsertTime),
        soundVolume,
        originalAudioVolume,
      };
      const body = {
        model: upstreamName(klingLipSyncModels.lipsync),
        image_url: order.faceImageUrl,
        audio_url,
        extra,
      };
      return { task_id: await submit(order, taskCategories.lipsync, body) };
    }),

  // Must get the id from `createLipSync`, with the same endpoint and key.
  pollLipSyncResult: (taskId: string, apiKey: string, apiEndpoint?: string, onProgress?: OnProgress) =>
    asClientResult(async () => ({
      videoUrl: await pollGatewayTaskUrl(makerBase(apiEndpoint), apiKey, taskId, 'video', onProgress),
    })),
};
