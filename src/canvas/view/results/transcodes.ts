import { sizeLikeMediumOf } from '@/canvas/model/mediaSize';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { uniqueNodeName } from '@/canvas/model/nodeNames';
import { openDocument } from '@/canvas/model/openDocument';
import { addBesideSource, contentNode } from './besideSource';
import { madeFrom } from './derivedImages';
import { failNode, reportImportProgress, settleNode } from './pendingNodes';

/** `nodeId` names the node that the first phase makes. */
export type TranscodePhase = { nodeId: string; kind?: 'image' | 'video' } & (
  | { phase: 'placeholder'; sourceNodeId: string; nameSuffix?: string; reportsProgress?: boolean }
  | { phase: 'progress'; percent: number }
  | {
      phase: 'done';
      sourceNodeId: string;
      videoUrl: string;
      localFilePath?: string;
      /** A still of the film, which the browser may not be able to decode. */
      thumbnail?: string;
    }
  | { phase: 'error'; message?: string }
);

/** Shows a transcode as a node beside its source. The node with its connection is one undo step, whenever it ends. */
export function handleVideoTranscodeResult(report: TranscodePhase): void {
  const { nodeId, kind = 'video' } = report;
  if (!nodeId) return;
  switch (report.phase) {
    case 'placeholder': {
      const { sourceNodeId, nameSuffix = '', reportsProgress = true } = report;
      const source = contentNode(sourceNodeId);
      const sourceName = source?.data.name;
      if (openDocument.node(nodeId)) return;
      const data = withoutUndefined({
        mode: kind === 'image' ? 'IMAGE' : 'VIDEO',
        prompt: `转码 ${nameSuffix}`,
        name: sourceName ? uniqueNodeName(`${sourceName} - ${nameSuffix}`, openDocument.nodes) : undefined,
        status: 'loading',
        loadingStartedAt: Date.now(),
        importKind: 'transcode',
        importProgress: reportsProgress ? 0 : undefined,
      } as const);
      addBesideSource(sourceNodeId, data, { id: nodeId, feature: '转码', size: sizeLikeMediumOf(source) });
      break;
    }
    case 'progress':
      reportImportProgress(nodeId, report.percent);
      break;
    case 'done': {
      const { sourceNodeId, videoUrl, localFilePath, thumbnail } = report;
      const sources = [contentNode(sourceNodeId)].flatMap(source => source ?? []);
      const media = { [kind]: videoUrl, localFilePath, thumbnail, errorMessage: undefined };
      if (videoUrl) settleNode(nodeId, madeFrom(sources, media, nodeId));
      break;
    }
    case 'error':
      failNode(nodeId, report.message || '转码失败');
  }
}
