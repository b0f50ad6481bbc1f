import type { CanvasNode } from '@/canvas/model/records';
import { isHiddenRetouchDraft } from '@/canvas/model/retouchDrafts';
import { isAssetReference } from '@/common/assetUrl';

/**
 * The picture that stands for a project whose cover nobody chose: that of its newest node with one. Only an address:
 * the list of projects is too small for pictures.
 */
export function coverOf(nodes: readonly CanvasNode[]): string | undefined {
  for (let place = nodes.length - 1; place >= 0; place--) {
    const node = nodes[place];
    if (!node || node.type === 'group' || node.data.mediaMissing || isHiddenRetouchDraft(node)) continue;
    const { thumbnail, image, images, selectedImageIndex = 0 } = node.data;
    const cover = [thumbnail, image, images?.[selectedImageIndex]].find(url => url && isAssetReference(url));
    if (cover) return cover;
  }
  return undefined;
}
