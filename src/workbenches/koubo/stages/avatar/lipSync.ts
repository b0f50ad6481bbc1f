import { errorMessage } from '@/common/errors';
import { wrapError } from '@/models/transport/wrapError';
import { facesLastMs } from '@/models/video/relays/klingLipSync';
import type { OrderKind } from '@/orders/records';
import type { OrderRun } from '@/orders/run';
import type { LipSyncSession } from '../../records';
import type { StageTask } from '../runner';
import { cutVoice } from '../voiceSound';
import type { FoundFaces, PresenterServices } from './services';

/** The most bytes that the lip-sync service takes. */
const largestVoice = 5 * 1024 * 1024;

/** The failure with what was being done in front; its cause still tells whether a task has failed. */
export const during = <Result>(step: string, work: Promise<Result>): Promise<Result> =>
  work.catch(cause => {
    throw wrapError(cause, step + errorMessage(cause, '未知原因'));
  });

/** Gives the work an address of these bytes, for as long as it takes. */
export async function withAddress<Result>(
  bytes: Blob,
  work: (address: string) => Promise<Result>,
): Promise<Result> {
  const address = URL.createObjectURL(bytes);
  try {
    return await work(address);
  } finally {
    URL.revokeObjectURL(address);
  }
}

/** A public address of the whole of a short voice. A studio's recording is made smaller first. */
export async function hostVoice(
  audioUrl: string,
  seconds: number,
  { read, host }: Pick<PresenterServices, 'read' | 'host'>,
): Promise<string> {
  const voice = await read(audioUrl, 'audio/wav');
  if (voice.size <= largestVoice) return host(audioUrl, 'audio');
  const [smaller = voice] = await cutVoice(voice, [{ start: 0, end: seconds }]);
  return withAddress(smaller, address => host(address, 'audio'));
}

type FaceServices = Pick<PresenterServices, 'orderFaces' | 'awaitFaces'>;

/** The faces of a film. */
export const facesOrder = ({
  awaitFaces,
}: Pick<FaceServices, 'awaitFaces'>): OrderKind<string, FoundFaces> => ({
  name: 'koubo.faces',
  lastsMs: facesLastMs,
  collect: awaitFaces,
});

/** Has the faces of a film looked for, which is paid for once. `step` stands before what goes wrong with that. */
export function findFaces(
  order: OrderRun['order'],
  services: FaceServices,
  wish: string,
  film: () => Promise<string>,
  step = '识别人脸失败: ',
): Promise<FoundFaces> {
  const awaitFaces: FaceServices['awaitFaces'] = (...task) => during(step, services.awaitFaces(...task));
  return order(facesOrder({ awaitFaces }), {
    wish,
    async send(payment) {
      const address = await film();
      await payment.accepted(await during(step, services.orderFaces(payment, address)));
      return undefined;
    },
  });
}

/**
 * Repeats the presenter's film to a length and finds the one face in it, which costs. A session lasts a day: `round`
 * counts those that have expired.
 */
export async function prepareLoopedSession(
  { sourceVideo, sourceSec, targetSec }: { sourceVideo: string; sourceSec: number; targetSec: number },
  { orderPart }: Pick<StageTask, 'orderPart'>,
  services: FaceServices & Pick<PresenterServices, 'canEditFilms' | 'hostLoop'>,
  signal: AbortSignal,
  round = 0,
): Promise<LipSyncSession> {
  if (!services.canEditFilms()) {
    throw new Error(
      '当前环境不支持把出镜视频铺长（仅桌面端支持）。请换一段不短于配音的出镜视频，或改用「图片生成」路线。',
    );
  }
  signal.throwIfAborted();
  const film = () =>
    during('把出镜视频铺长到配音长度时失败：', services.hostLoop(sourceVideo, sourceSec, targetSec));
  const { sessionId, faces } = await findFaces(orderPart, services, `faces ${targetSec} ${round}`, film);
  const [face] = faces;
  if (!face) {
    throw new Error('这段出镜视频里没有认出人脸。数字人形象请用单人正脸出镜、全程无遮挡的素材。');
  }
  if (faces.length > 1) {
    throw new Error(
      `这段出镜视频里认出了 ${faces.length} 张脸。数字人形象请用单人出镜的素材；多人素材请在下方「识别人脸」里手动选一张。`,
    );
  }
  return { sessionId, ...face };
}
