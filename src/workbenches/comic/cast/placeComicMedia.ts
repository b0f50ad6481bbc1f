import { openDocument } from '@/canvas/model/openDocument';
import { insertMedium } from '@/canvas/view/results/insertMedium';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';

const log = createLog('ComicMediaInsert');

export interface ComicMedium {
  /** The comic's node. The new node stands beside it, connected to it. */
  nodeId: string;
  kind: 'image' | 'audio';
  url: string;
  name: string;
}

/** Puts a page's picture or sound on the canvas. The message is for the user, and may be empty. */
export async function placeComicMedia({
  nodeId,
  kind,
  url,
  name,
}: ComicMedium): Promise<{ ok: boolean; message: string }> {
  const gone = { ok: false, message: '漫画节点已不存在，无法导入画布' };
  if (!openDocument.node(nodeId)) return gone;
  try {
    const inserted = await insertMedium({
      kind,
      medium: url,
      feature: '漫画',
      sourceId: nodeId,
      origin: { origin: 'generated', channel: 'generate' },
      data: name ? { name } : {},
    });
    if (!inserted) return { ok: false, message: '' };
    return {
      ok: true,
      message: inserted.isStored
        ? '已导入画布'
        : '已导入画布（未能保存到本地，用的是临时链接，过期后将无法显示）',
    };
  } catch (error) {
    log.error('导入画布失败', error);
    return { ok: false, message: `导入画布失败：${errorMessage(error, '未知原因')}` };
  }
}
