import { isUsableText } from '@/common/texts';
import type { CanvasNodeData, NodeMode } from './records';

/** Tasks that work on a video that is there already. */
export function isSourceEditTask(taskType: string | undefined): boolean {
  return taskType === 'VIDEO_EXTEND' || taskType === 'VIDEO_EDIT';
}

/** An empty node that only holds a prompt and parameters. */
export function createConfigNodeData(
  mode: NodeMode,
  { workbenchTaskType }: { workbenchTaskType?: string } = {},
): CanvasNodeData {
  return {
    mode,
    status: 'idle',
    configNode: true,
    prompt: '',
    ...(workbenchTaskType && { workbenchTaskType }),
  };
}

export function createEmptyPanoramaNodeData(): CanvasNodeData {
  return {
    nodeKind: 'panorama',
    prompt: 'VE720 全景节点',
    panoramaProjection: 'equirectangular',
    panoramaStatus: 'empty',
    panoramaStage: 'empty',
    panoramaGenerationRatio: '4:1',
    panoramaYaw: 0,
    panoramaPitch: 0,
    panoramaFov: 75,
    panoramaMirror: false,
    status: 'idle',
  };
}

/** The part of a video that the user picked to go on from. */
export interface PickedClip {
  sourceVideo: string;
  sourceNodeId: string;
  sourceName?: string;
  clipUrl: string;
  start: number;
  end: number;
}

export function createVideoExtendNodeData(source?: CanvasNodeData, clip?: PickedClip): CanvasNodeData {
  return {
    ...createConfigNodeData('VIDEO', { workbenchTaskType: 'VIDEO_EXTEND' }),
    ...(isUsableText(source?.videoSize) && { extendSeedVideoSize: source.videoSize }),
    ...(clip && {
      extendSourceVideo: clip.sourceVideo,
      extendSourceNodeId: clip.sourceNodeId,
      ...(clip.sourceName && { extendSourceName: clip.sourceName }),
      extendClip: clip.clipUrl,
      extendClipRange: { start: clip.start, end: clip.end },
    }),
  };
}
