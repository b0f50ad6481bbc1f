import { openDocument } from '@/canvas/model/openDocument';
import { toast } from '@/kit/dialogs/toast';
import { patchNode } from '@/projects/nodePatches';
import { checkMediaPresence } from '@/projects/saving/mediaPresence';

/** Takes the mark from a node whose missing file has been put back. */
export async function lookForFile(nodeId: string): Promise<void> {
  const node = openDocument.node(nodeId);
  const [checked] = await checkMediaPresence(node ? [node] : []);
  if (checked?.data.mediaMissing) return toast.warning('仍未找到文件，请把它放回原来的位置');
  patchNode(nodeId, { data: { mediaMissing: undefined }, recordHistory: false });
}
