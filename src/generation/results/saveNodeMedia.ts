import type { CanvasNodeData } from '@/canvas/model/records';
import { errorMessage } from '@/common/errors';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import { fileStorageService } from '@/storage/fileStorage';
import { slotResultId } from '../runner/resultIds';
import type { RunNodes } from '../runner/runNodes';
import { collectRemoteMedia, type NodeFiles } from './nodeFiles';

const wording = { desktop: { verb: '保存', place: '本地' }, web: { verb: '同步', place: '云端' } };

interface Collaborators {
  nodes: RunNodes;
  files: Pick<NodeFiles, 'fetchFile'>;
  saveSoon(): void;
}

export function createNodeMediaSaver({ nodes, files, saveSoon }: Collaborators) {
  /** The node's command that fetches its remote media. True when all of them are stored. */
  return function saveNodeMediaLocally(
    nodeId: string,
    data: CanvasNodeData,
    { silent = false } = {},
  ): Promise<boolean> {
    const { verb, place } = wording[platformHost.kind];
    const tell = (level: 'info' | 'success' | 'warning' | 'error', text: string) => {
      if (!silent) toast[level](text);
      return level === 'success';
    };
    return nodes.during(nodeId, async () => {
      if (!fileStorageService.isFileSystemAvailable()) return tell('warning', '保存到本地需要桌面版应用。');
      const media = collectRemoteMedia(data);
      const total = media.length;
      if (total === 0) return tell('info', `该节点没有需要${verb}的远程媒体。`);
      const doing = total > 1 ? `${verb} ${total} 项到${place}` : `${verb}到${place}`;
      tell('info', `正在${doing}…`);

      const failures: string[] = [];
      const owner = { projectId: nodes.projectOf(nodeId), id: nodeId };
      for (const { kind, url, slot } of media) {
        const resultId = slot === undefined ? nodeId : slotResultId(nodeId, slot);
        const medium = { resultId, kind, shown: url, url, model: data.apiModel };
        await files.fetchFile(medium, owner).catch(error => failures.push(errorMessage(error)));
      }
      const saved = total - failures.length;
      nodes.write(nodeId, { mediaUnstored: failures.length > 0 || undefined });
      if (saved > 0) saveSoon();
      if (saved === total) return tell('success', `已${doing}`);
      if (saved > 0) return tell('warning', `部分${verb}成功（${saved}/${total}），失败项可稍后重试`);
      const reason = failures.find(Boolean);
      return tell(
        'error',
        `${verb}到${place}失败${reason ? `：${reason}` : '，远程链接可能已过期，请检查网络后重试。'}`,
      );
    });
  };
}
