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

/** The drawings stored in a node: a single one, or one for each of its pictures. */
const drawingsOf = ({ imageOverlay = '' }: CanvasNodeData) =>
  [parseJson(imageOverlay)].flat().filter(isRecord);

/**
 * Opens the stored drawing over a node's picture, and stores later ones. Nothing when the node doesn't show this
 * picture.
 */
export function openImageDraft(nodeId: string | undefined, imageUrl: string) {
  const shows = (data: CanvasNodeData) => isSameOnNode(data, shownImageOf(data), imageUrl);
  const node = openDocument.node(nodeId ?? '');
  const data = node?.data as CanvasNodeData | undefined;
  if (!node || !data || !shows(data)) return {};
  const canvas = installedCanvas();

  /**
   * Stores the drawing's text; null removes it. This is no step of the canvas's history. Answers false when the node
   * can't take the drawing.
   */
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
  // Earlier versions have stored several drawings for a layers node, one for each picture drawn from its layers.
  const drawing = drawingsOf(data).findLast(liesOnShown(data));
  return {
    draft: drawing && JSON.stringify(drawing),
    onDraftChange: handleImageEditDraftChange,
    rebuilt: openRebuiltDraft(node.id, data, imageUrl),
  };
}
