import { newNodeSize, onNodeDrop } from '@/canvas/model/commands/addNodes';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { tagOriginalityChannel } from '@/canvas/model/originality/nodeOriginality';
import { placeInView } from '@/canvas/model/placement/placeInView';
import type { Point } from '@/canvas/model/records';
import { toast } from '@/kit/dialogs/toast';
import { isWebMedium } from '../chain/checkChain';
import { callStyleApi } from './styleApi';

export interface PlazaStyle {
  id: string | number;
  name: string;
  /** "video", or anything else for a picture. */
  media_type: string;
  media_url: string;
  cover_url?: string;
}

/** Gives the function that drops a style into the middle of the view, and reports its use. */
export function createStyleInserter({ onDropped }: { onDropped?(position: Point): void } = {}) {
  return async ({
    id,
    name,
    media_type: type,
    media_url: url,
    cover_url: cover,
  }: PlazaStyle): Promise<void> => {
    // Any other address could be a file of this machine, which the next run would upload.
    if (![url, cover || url].every(isWebMedium)) {
      toast.error('这个风格的素材地址无效，无法插入画布');
      return;
    }
    const position = placeInView({ block: newNodeSize });
    const medium =
      type === 'video' ? withoutUndefined({ video: url, thumbnail: cover || undefined }) : { image: url };
    const data = tagOriginalityChannel('plaza', {
      name,
      meta: { source: 'stylePlaza', styleId: id },
      ...medium,
    });
    if (!onNodeDrop('UNIVERSAL', position, data)) return;
    onDropped?.(position);
    toast.success('已加入画布');
    // The count is the plaza's concern, not the user's.
    await callStyleApi('POST', `/api/styles/${encodeURIComponent(id)}/use`).catch(() => {});
  };
}
