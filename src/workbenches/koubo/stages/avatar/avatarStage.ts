/*
 * Makes the presenter's film from a finished voice, either in one order or, for a long voice on
 * the lip-sync route, in pieces. `runKouboStage` calls `body`, which has `make` pick the way and
 * then measures the film. What has already been ordered takes precedence over the present inputs,
 * so a run that goes on follows its task or its ledger first. Checks of voice, portrait and face
 * stand inside the callback that places an order, so they don't hinder following an old one.
 */
import { withoutUndefined } from '@/canvas/model/nodeData';
import { errorMessage } from '@/common/errors';
import { resolveModelRoute } from '@/models/definitions/modelRoutes';
import { mayBeCharged } from '@/models/transport/failure';
import { wrapError } from '@/models/transport/wrapError';
import { infiniteTalkModel } from '@/models/video/infiniteTalk';
import type { OrderPayment } from '@/orders/records';
import { kouboStageFingerprint } from '../../model/fingerprint';
import {
  chosenFace,
  isLongVoice,
  kouboAvatarRoute,
  needsSourceLoop,
  willAutoIdentifyFaces,
} from '../../model/predicates';
import { spokenOf } from '../../model/spoken';
import type { KouboOutputs, KouboState, LipSyncSession } from '../../records';
import { type KouboRun, runKouboStage, type StageTask } from '../runner';
import { during, hostVoice, prepareLoopedSession } from './lipSync';
import { filmOrder } from './orders';
import { type LongVoice, runSegmentedLipSync } from './segments';
import { type PresenterServices, presenterServices } from './services';

/**
 * Comes from `checkedVoice`, so the address isn't empty and the length is above 0.
 */
interface Voice {
  audioUrl: string;
  seconds: number;
}

/** The face that the user has chosen, as the lip-sync knows it. */
function chosenSession(state: KouboState): LipSyncSession {
  const found = state.params.avatar?.lipsync;
  if (!found?.faceId) throw new Error('尚未选择用于驱动的人脸，请先识别并选择一张');
  // Faces belong to the film they were found in; a session of another film can't drive this one.
  if (found.identifiedFor !== state.materials.sourceVideo)
    throw new Error('出镜视频已更换，请重新识别人脸后再试');
  const face = chosenFace(state);
  if (!face) throw new Error('所选人脸已失效，请重新识别人脸');
  return { sessionId: found.sessionId, ...face };
}

/** Orders a film whose lips fit a short voice; answers its task. */
async function orderLips(
  { state, signal }: KouboRun,
  task: StageTask,
  payment: OrderPayment,
  services: PresenterServices,
  { audioUrl, seconds }: Voice,
): Promise<string> {
  const { sourceVideo = '', sourceVideoSec: sourceSec = 0 } = state.materials;
  // A film that must be repeated gets a face search of its own, so the user's choice is not used
  // then. The session comes before the voice is hosted: without a usable face nothing is uploaded.
  const session = needsSourceLoop(sourceSec, seconds)
    ? await prepareLoopedSession({ sourceVideo, sourceSec, targetSec: seconds }, task, services, signal)
    : chosenSession(state);
  const step = '对口型提交失败: ';
  const hosted = await during(step, hostVoice(audioUrl, seconds, services));
  return during(step, services.orderLipSync(payment, session, hosted, seconds));
}

/** Orders a film in which a portrait speaks; answers its task. */
async function orderPortrait(
  { state: { materials } }: KouboRun,
  payment: OrderPayment,
  services: PresenterServices,
  { audioUrl, seconds }: Voice,
): Promise<string> {
  const { portraitImage } = materials;
  if (!portraitImage) throw new Error('尚未提供人像图，无法生成数字人视频');
  // If either upload fails, the order is never placed.
  const [image, voice] = await Promise.all([
    services.host(portraitImage, 'image'),
    services.host(audioUrl, 'audio'),
  ]);
  return services.orderPortrait(payment, image, voice, seconds);
}

function checkedVoice(state: KouboState): Voice {
  const { audioUrl, durationSec: seconds = 0 } = state.stages.voice.output ?? {};
  if (!audioUrl) throw new Error('尚未完成配音，无法生成数字人视频');
  if (!kouboAvatarRoute(state)) throw new Error('请先提供一张人像图或一段出镜视频');
  // Written as a negation so that NaN is refused along with 0, the default for a missing length.
  if (!(seconds > 0)) throw new Error('无法确定音频时长，请重新配音或更换音频后再试');
  return { audioUrl, seconds };
}

/** Makes the presenter say what the voice says. */
export function runKouboAvatarStage(
  run: KouboRun,
  services: PresenterServices = presenterServices,
): Promise<void> {
  const { state, isResumed } = run;

  /** The faces of a film are known for a day. Who is to speak is the user's choice, so he makes it again. */
  async function forgetExpiredFaces(error: unknown): Promise<never> {
    const { sessionId: expiredSession } = state.params.avatar?.lipsync ?? {};
    // Only a refusal that names the session is treated as expiry. If the order may have been
    // charged, the error goes on unchanged, so that the user isn't told to pay again.
    if (!expiredSession || mayBeCharged(error) || !/session_id/i.test(errorMessage(error))) throw error;
    // Lands before the error is thrown, so the old faces are already gone when the user reads that
    // he must look for them again.
    await run.land({ expiredSession });
    throw wrapError(error, '人脸的识别结果已过期，请重新识别人脸后再生成');
  }

  /** The film of one order. An earlier order is followed, whatever was spoken or chosen since. */
  async function speakAtOnce(task: StageTask): Promise<KouboOutputs['avatar']> {
    const film = task.order(filmOrder(services), async payment => {
      // Checked only when a new order is placed: a remembered task needs neither voice nor
      // portrait any more.
      const voice = checkedVoice(state);
      const isPortrait = kouboAvatarRoute(state) === 'infinitetalk';
      const order = isPortrait
        ? orderPortrait(run, payment, services, voice)
        : orderLips(run, task, payment, services, voice);
      // Hands the task's id over as soon as it is known. The callback itself answers nothing; the
      // film comes from `filmOrder`, which waits for that task and keeps its file.
      await payment.accepted(await order);
      return undefined;
    });
    const { videoUrl, kind } = await film.catch(forgetExpiredFaces);
    // The face is noted only where the user's choice was used. With a repeated film it was found
    // automatically, and his choice would be misleading.
    const hasChosenFace = kind === 'lipsync' && !willAutoIdentifyFaces(state);
    return { videoUrl, kind, faceId: hasChosenFace ? state.params.avatar?.lipsync?.faceId : undefined };
  }

  const speakInPieces = async (task: StageTask, voice: LongVoice): Promise<KouboOutputs['avatar']> => ({
    videoUrl: await runSegmentedLipSync(run, task, services, voice),
    kind: 'lipsync',
  });

  async function make(task: StageTask): Promise<KouboOutputs['avatar']> {
    const { segments: ledger } = state.stages.avatar;
    // A ledger of an earlier voice may still lie in the stage.
    if (!task.ordered && isResumed && ledger?.startedAt === task.startedAt) {
      // An unknown length becomes 0, which is good enough as long as every piece is finished or
      // ordered.
      const sourceSec = (await services.measure(ledger.sourceVideo, 'video')) ?? 0;
      // Voice, total length and source film are those of the ledger, even if the stage has others
      // by now.
      return speakInPieces(task, { ...ledger, sourceSec });
    }
    const { audioUrl = '', durationSec = 0 } = state.stages.voice.output ?? {};
    // `task.ordered` stands first: an ordered film is followed at once even if the present voice
    // is long and would call for pieces.
    if (task.ordered || kouboAvatarRoute(state) !== 'lipsync' || !isLongVoice(durationSec))
      return speakAtOnce(task);
    const { sourceVideo = '', sourceVideoSec: sourceSec = 0 } = state.materials;
    return speakInPieces(task, { audioUrl, totalSec: durationSec, sourceVideo, sourceSec });
  }

  async function body(task: StageTask): Promise<KouboOutputs['avatar']> {
    const film = await make(task);
    const videoSec = await services.measure(film.videoUrl, 'video');
    // A run that goes on may find another voice than it has begun with.
    const isBegunWith =
      !isResumed || state.stages.avatar.fingerprint === kouboStageFingerprint(state, 'avatar');
    // What was spoken, the reference and the faces are left out here, since the present state
    // would describe another film than this one.
    if (!isBegunWith) return withoutUndefined({ ...film, videoSec });
    const { avatarRef, params } = state;
    const faces = params.avatar?.lipsync;
    return withoutUndefined({ ...film, videoSec, spoken: spokenOf(state), avatarRef, faces });
  }

  return runKouboStage('avatar', run, body, {
    modelId: () =>
      kouboAvatarRoute(state) === 'infinitetalk'
        ? resolveModelRoute(infiniteTalkModel).apiModelId
        : undefined,
  });
}
