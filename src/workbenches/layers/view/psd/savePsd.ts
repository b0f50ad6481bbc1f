import { getNodeDisplayName } from '@/canvas/model/nodeNames';
import { openDocument } from '@/canvas/model/openDocument';
import { isContent } from '@/canvas/model/records';
import { toast } from '@/kit/dialogs/toast';
import { saveFileAs } from '@/storage/media/download/saveFileAs';
import type { LayerStack } from '../../stack/records';
import { exportStackToPsdBlob } from './exportPsd';

/** Saves a node's layers as a Photoshop file where the user wants it. */
export async function savePsd(stack: LayerStack, nodeId: string): Promise<void> {
  const node = openDocument.node(nodeId);
  const name = (node && isContent(node) && getNodeDisplayName(node.data)) || '图层';
  const id = 'layers-psd';
  try {
    const outcome = await saveFileAs(`${name}.psd`, () => {
      toast.info('正在导出 PSD…', { id });
      return exportStackToPsdBlob(stack);
    });
    if (outcome === 'saved') toast.success('PSD 已保存', { id });
  } catch (error) {
    toast.failure('PSD 导出失败', error, { id });
  }
}
