import { create } from 'zustand';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { addCapturedFrame } from '@/canvas/view/results/derivedImages';
import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';
import { grabVideoFrame } from '@/storage/media/frameGrabber';
import { currentVideoTime } from './videoTime';

const log = createLog('VideoFrameMenu');

export const frameNames = { current: '当前帧', first: '首帧', last: '尾帧' };

export type FrameAction = keyof typeof frameNames;

/** The grab that runs, by node id. It outlives its menu: a frame that was asked for always arrives. */
export const useFrameGrabs = create<Record<string, FrameAction | undefined>>(() => ({}));

/** Puts a frame of a node's film beside it. Answers whether that worked, and reports why not. */
export async function grabFrameToCanvas(nodeId: string, videoUrl: string, action: FrameAction) {
  if (useFrameGrabs.getState()[nodeId] || isCanvasReadonly()) return false;
  useFrameGrabs.setState({ [nodeId]: action });
  try {
    const target = action === 'current' ? { at: currentVideoTime(nodeId) } : action;
    const { frameData, timestamp } = await grabVideoFrame(toDisplayMediaUrl(videoUrl), target);
    if (!addCapturedFrame(nodeId, frameData, timestamp)) throw new Error('视频节点已不存在');
    toast.success(`已抽取${frameNames[action]} → 新图片节点`);
    return true;
  } catch (error) {
    log.error('抽帧失败', error);
    toast.failure('抽帧失败', error);
    return false;
  } finally {
    useFrameGrabs.setState({ [nodeId]: undefined });
  }
}
