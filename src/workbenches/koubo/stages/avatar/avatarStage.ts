import { resolveModelRoute } from '@/models/definitions/modelRoutes';
import { infiniteTalkModel } from '@/models/video/infiniteTalk';
import { chosenFace, isLongVoice, kouboAvatarRoute, needsSourceLoop } from '../../model/predicates';
import type { KouboOutputs, KouboState } from '../../records';
import { type KouboRun, runKouboStage, type StageTask } from '../runner';
import { during, orderLipSync, prepareLoopedSession } from './lipSync';
import { runSegmentedLipSync } from './segments';
import { type LipSyncSession, type PresenterServices, presenterServices } from './services';

interface Voice {
  audioUrl: string;
  seconds: number;
}

/** The face that the user has chosen, as the lip-sync knows it. */
function chosenSession(state: KouboState): LipSyncSession {
  const found = state.params.avatar?.lipsync;
  if (!found?.faceId) throw new Error('尚未选择用于驱动的人脸，请先识别并选择一张');
  if (found.identifiedFor !== state.materials.sourceVideo)
    throw new Error('出镜视频已更换，请重新识别人脸后再试');
  const face = chosenFace(state);
  if (!face) throw new Error('所选人脸已失效，请重新识别人脸');
  return { sessionId: found.sessionId, ...face };
}

async function syncLips(
  run: KouboRun,
  task: StageTask,
  services: PresenterServices,
  { audioUrl, seconds }: Voice,
): Promise<{ film: string; faceId?: string }> {
  const { state, signal } = run;
  const { sourceVideo = '', sourceVideoSec: sourceSec = 0 } = state.materials;
  if (isLongVoice(seconds)) {
    const voice = { audioUrl, totalSec: seconds, sourceVideo, sourceSec };
    return { film: await runSegmentedLipSync(run, services, voice) };
  }
  const isLooped = needsSourceLoop(sourceSec, seconds);
  const resume = (taskId: string) => during('对口型失败: ', services.awaitFilm(taskId));
  const film = await task.collect(async remember => {
    const session = isLooped
      ? await prepareLoopedSession({ sourceVideo, sourceSec, targetSec: seconds }, services, signal)
      : chosenSession(state);
    signal.throwIfAborted();
    const taskId = await orderLipSync(session, audioUrl, seconds, services);
    await remember(taskId);
    return resume(taskId);
  }, resume);
  return { film, faceId: isLooped ? undefined : state.params.avatar?.lipsync?.faceId };
}

async function animatePortrait(
  { state: { materials } }: KouboRun,
  task: StageTask,
  services: PresenterServices,
  { audioUrl, seconds }: Voice,
): Promise<{ film: string; faceId?: string }> {
  const { portraitImage } = materials;
  if (!portraitImage) throw new Error('尚未提供人像图，无法生成数字人视频');
  const film = await task.collect(async remember => {
    const taskId = await services.orderPortrait(portraitImage, audioUrl, seconds);
    await remember(taskId);
    return services.awaitFilm(taskId);
  }, services.awaitFilm);
  return { film };
}

/** Makes the presenter say what the voice says. */
export function runKouboAvatarStage(
  run: KouboRun,
  services: PresenterServices = presenterServices,
): Promise<void> {
  const route = kouboAvatarRoute(run.state);

  async function body(task: StageTask): Promise<KouboOutputs['avatar']> {
    services.gateway();
    const { audioUrl, durationSec: seconds = 0 } = run.state.stages.voice.output ?? {};
    if (!audioUrl) throw new Error('尚未完成配音，无法生成数字人视频');
    if (!route) throw new Error('请先提供一张人像图或一段出镜视频');
    if (!(seconds > 0)) throw new Error('无法确定音频时长，请重新配音或更换音频后再试');
    const make = route === 'lipsync' ? syncLips : animatePortrait;
    const { film, faceId } = await make(run, task, services, { audioUrl, seconds });
    const videoUrl = await services.keep(film, 'video');
    const videoSec = await services.measure(videoUrl, 'video');
    return { videoUrl, kind: route, ...(faceId && { faceId }), ...(videoSec && { videoSec }) };
  }

  return runKouboStage('avatar', run, body, {
    modelId: () => (route === 'infinitetalk' ? resolveModelRoute(infiniteTalkModel).apiModelId : undefined),
  });
}
