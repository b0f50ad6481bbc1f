import { insertMedium } from '@/canvas/view/results/insertMedium';
import { toast } from '@/kit/dialogs/toast';

/**
 * Stores a sound and puts it on the canvas. Answers whether it is there; the user has been told. It needs no
 * open editor: the user may close that at once.
 */
export async function importAudioToCanvas(
  audio: string | Blob,
  name?: string,
  sourceId?: string,
): Promise<boolean> {
  try {
    const inserted = await insertMedium({
      kind: 'audio',
      medium: audio,
      feature: '配音',
      sourceId,
      ...(name && { data: { name } }),
    });
    if (inserted) toast.success('已导入画布');
    else toast.warning('当前项目不能修改，配音没有导入');
    return inserted !== undefined;
  } catch (error) {
    toast.failure('导入画布失败', error);
    return false;
  }
}
