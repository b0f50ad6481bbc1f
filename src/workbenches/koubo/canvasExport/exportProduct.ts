import { openDocument } from '@/canvas/model/openDocument';
import { readonlyWarning } from '@/canvas/model/readonlyState';
import type { CanvasNodeData } from '@/canvas/model/records';
import { insertMedium } from '@/canvas/view/results/insertMedium';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import type { WindowEvents } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import '../events';
import { isOutdated, kouboTitle, readKoubo } from '../model/state';
import type { KouboState } from '../records';

const log = createLog('koubo');

/** The products that can go onto the canvas as a node of their own. */
export type KouboProduct = 'voice' | 'final' | 'cover';

export interface KouboExportFeedback {
  type: 'success' | 'warning' | 'error';
  message: string;
}

const products = {
  voice: { label: '配音', kind: 'audio', urlOf: ({ stages }: KouboState) => stages.voice.output?.audioUrl },
  final: { label: '成片', kind: 'video', urlOf: ({ stages }: KouboState) => stages.final.output?.videoUrl },
  cover: { label: '封面', kind: 'image', urlOf: ({ stages }: KouboState) => stages.cover.output?.image },
} as const;

/** Whether there is anything to export yet. */
export function checkKouboExport(state: KouboState, product: KouboProduct): KouboExportFeedback {
  const { label, urlOf } = products[product];
  return urlOf(state)
    ? { type: 'success', message: `正在添加${label}…` }
    : { type: 'error', message: `还没有${label}，无法导出` };
}

/** Puts a product beside its node, as one undo step. */
async function exportProduct(nodeId: string, product: KouboProduct): Promise<KouboExportFeedback> {
  const { label, kind, urlOf } = products[product];
  const warning = readonlyWarning();
  if (warning) return { type: 'warning', message: warning };
  const node = openDocument.node(nodeId);
  if (!node) return { type: 'error', message: '导出失败：这个口播节点已经不在画布上了' };
  const state = readKoubo(node.data as CanvasNodeData);
  const medium = urlOf(state);
  if (!medium) return checkKouboExport(state, product);
  const title = kouboTitle(state);
  try {
    const inserted = await insertMedium({
      kind,
      medium,
      feature: '口播',
      sourceId: nodeId,
      needsSource: true,
      origin: { origin: 'generated', channel: 'generate' },
      data: { ...(title && { label: title, autoName: title }), sourceType: 'generated' },
    });
    if (!inserted) return { type: 'error', message: `口播节点已不在画布上，${label}未导出` };
    const old = isOutdated(state, product) ? '（这是旧版本，内容或设置已改动）' : '';
    const note = inserted.isStored ? old : '（未能保存到本地，用的是临时链接，过期后将无法播放）';
    return { type: note ? 'warning' : 'success', message: `${label}已添加至画布${note}` };
  } catch (error) {
    log.error('[koubo/export] 导出回画布失败', error);
    return { type: 'error', message: `${label}导出失败：${errorMessage(error, '未知原因')}` };
  }
}

/** Puts a product on the canvas, and tells the user how it went. */
export async function exportToCanvas({
  sourceNodeId,
  kind,
  reply,
}: WindowEvents['koubo-export-to-canvas']): Promise<void> {
  const feedback = await exportProduct(sourceNodeId, kind);
  toast[feedback.type](feedback.message);
  reply?.(feedback);
}
