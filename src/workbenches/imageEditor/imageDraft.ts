import { shownImageOf } from '@/canvas/model/nodeContent';
import { openDocument } from '@/canvas/model/openDocument';
import { installedCanvas } from '@/canvas/model/openHistory';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNodeData } from '@/canvas/model/records';
import { isRecord } from '@/common/isRecord';
import { parseJson } from '@/models/tasks/readFields';
import { changeWorkbench } from '@/projects/nodeWork';
import { isSameOnNode, liesOnShown, shownPicture } from '../pictureRuns/onPicture';
import { openRebuiltDraft } from './rebuiltDraft';

/** One, or one for each of the node's pictures. */
const drawingsOf = ({ imageOverlay = '' }: CanvasNodeData) =>
  [parseJson(imageOverlay)].flat().filter(isRecord);

/** What was drawn over a node's picture, and where the next drawing goes. Nothing for a picture that it doesn't show. */
export function openImageDraft(nodeId: string | undefined, imageUrl: string) {
  const shows = (data: CanvasNodeData) => isSameOnNode(data, shownImageOf(data), imageUrl);
  const node = openDocument.node(nodeId ?? '');
  const data = node?.data as CanvasNodeData | undefined;
  if (!node || !data || !shows(data)) return {};
  const canvas = installedCanvas();

  /** A new text, or null for none. It is no step of the canvas's history. False when the node doesn't take it. */
  function handleImageEditDraftChange(draft: string | null): boolean {
    if (canvas !== installedCanvas() || peekCanvasReadonly() || !node) return false;
    let isTaken = false;
    changeWorkbench(node.id, now => {
      isTaken = shows(now);
      if (!isTaken) return undefined;
      const others = drawingsOf(now).filter(drawing => !liesOnShown(now)(drawing));
      const drawings = draft ? [...others, { ...JSON.parse(draft), picture: shownPicture(now) }] : others;
      return { imageOverlay: JSON.stringify(drawings.length > 1 ? drawings : drawings[0]) };
    });
    return isTaken;
  }
  // Of a layers node earlier versions have kept one for each drawing of its layers.
  const drawing = drawingsOf(data).findLast(liesOnShown(data));
  return {
    draft: drawing && JSON.stringify(drawing),
    onDraftChange: handleImageEditDraftChange,
    rebuilt: openRebuiltDraft(node.id, data, imageUrl),
  };
}
