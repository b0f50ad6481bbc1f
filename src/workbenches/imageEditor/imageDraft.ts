import { hasSeveralImages, shownImageOf } from '@/canvas/model/nodeContent';
import { openDocument } from '@/canvas/model/openDocument';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNodeData } from '@/canvas/model/records';
import { changeWorkbench } from '@/projects/nodeWork';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import { mediaUrlKey, toDisplayMediaUrl } from '@/storage/media/displayUrl';

const keyOf = (url: string) => mediaUrlKey(toDisplayMediaUrl(url));

/**
 * What was drawn over a node's picture, and where the next drawing goes. Nothing for a picture that the node doesn't
 * show: each node keeps one drawing.
 */
export function openImageDraft(nodeId: string | undefined, imageUrl: string) {
  const shows = (data: CanvasNodeData | undefined) => {
    if (!data) return false;
    // A new result shows by its provider's link until it is a file, and may have been opened by then.
    const addresses = [shownImageOf(data), hasSeveralImages(data) ? undefined : data.sourceUrl];
    return addresses.some(address => typeof address === 'string' && keyOf(address) === keyOf(imageUrl));
  };
  const node = openDocument.node(nodeId ?? '');
  const data = node?.data as CanvasNodeData | undefined;
  if (!node || !data || !shows(data)) return {};
  const projectId = currentProject()?.id;

  /** A new text, or null for none. It is no step of the canvas's history. */
  function handleImageEditDraftChange(draft: string | null) {
    if (leftOriginProject(projectId) || peekCanvasReadonly() || !node) return;
    changeWorkbench(node.id, now => (shows(now) ? { imageOverlay: draft ?? undefined } : undefined));
  }
  return { draft: data.imageOverlay, onDraftChange: handleImageEditDraftChange };
}
