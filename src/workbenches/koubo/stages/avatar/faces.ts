import { createStore, useStore } from 'zustand';
import { openDocument } from '@/canvas/model/openDocument';
import type { CanvasNodeData } from '@/canvas/model/records';
import { humanizeErrorText } from '@/models/errors/errorText';
import { checkPresenterVideoLength } from '@/models/video/presenterVideo';
import type { OrderRun } from '@/orders/run';
import { orderBook } from '@/orders/services';
import { startNodeWork } from '@/projects/nodeWork';
import { willAutoIdentifyFaces } from '../../model/predicates';
import { readKoubo } from '../../model/state';
import type { KouboFaces, KouboState } from '../../records';
import { kouboWork } from '../../work';
import { findFaces } from './lipSync';
import { type PresenterServices, presenterServices } from './services';

export type FaceIdentifyStatus = { state: 'running' } | { state: 'error'; error: string } | undefined;

/** How the search for faces goes, by the node and the film that is looked at. */
const statuses = createStore<Readonly<Record<string, FaceIdentifyStatus>>>(() => ({}));

const searchOf = (nodeId: string, sourceVideo = '') => `${nodeId} ${sourceVideo}`;

export const useFaceIdentifyStatus = (nodeId: string, sourceVideo: string | undefined): FaceIdentifyStatus =>
  useStore(statuses, all => all[searchOf(nodeId, sourceVideo)]);

/** Finds the faces in the presenter's film, for the user to choose one. */
export async function identifyKouboFaces(
  state: KouboState,
  { order }: OrderRun,
  services: Pick<PresenterServices, 'orderFaces' | 'awaitFaces'> = presenterServices,
): Promise<KouboFaces> {
  const { sourceVideo, sourceVideoSec = 0 } = state.materials;
  if (!sourceVideo) throw new Error('尚未提供出镜视频，无法识别人脸');
  if (willAutoIdentifyFaces(state)) throw new Error('这一轮会自动识别铺长/分段后的人脸，不需要手动识别。');
  const refusal = checkPresenterVideoLength(sourceVideoSec);
  if (refusal) throw new Error(refusal);
  const { sessionId, faces } = await findFaces(order, services, sourceVideo, async () => sourceVideo);
  return { sessionId, faces, identifiedFor: sourceVideo, identifiedAt: Date.now() };
}

/** Looks for faces in a node's film, unless a search is running. The outcome reaches the node in any case. */
export function identifyFaces(nodeId: string): void {
  const state = readKoubo(openDocument.node(nodeId)?.data as CanvasNodeData | undefined);
  const { sourceVideo = '' } = state.materials;
  const search = searchOf(nodeId, sourceVideo);
  const show = (status: FaceIdentifyStatus) => statuses.setState({ [search]: status });
  if (statuses.getState()[search]?.state === 'running') return;
  show({ state: 'running' });
  // Each film has a search of its own: the user may choose another film meanwhile.
  startNodeWork(kouboWork, { nodeId, part: `faces:${sourceVideo}` }, async ({ land, projectId, signal }) => {
    const place = { projectId, id: nodeId, part: 'faces' };
    try {
      await orderBook.during(place, { signal }, async run =>
        land({ faces: await identifyKouboFaces(state, run) }),
      );
      show(undefined);
    } catch (error) {
      show({ state: 'error', error: humanizeErrorText(error) || '识别人脸失败，请稍后重试' });
    }
  });
}
