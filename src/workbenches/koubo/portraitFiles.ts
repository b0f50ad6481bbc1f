import { openDocument } from '@/canvas/model/openDocument';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNode } from '@/canvas/model/records';
import { mapTexts } from '@/canvas/model/workbenchFields';
import { isAssetReference } from '@/common/assetUrl';
import { isWebAddress } from '@/common/webAddress';
import { readKoubo } from './model/state';
import { patchKoubo } from './workbench/kouboState';

function takeFile({ id, data }: CanvasNode): void {
  if (data.nodeKind !== 'koubo') return;
  const { materials, stages } = readKoubo(data);
  const link = materials.portraitImage;
  // An order for the link is known by that link.
  const isOrdered = stages.avatar.status === 'running' || stages.avatar.taskId;
  if (!link || !isWebAddress(link) || isOrdered) return;
  const picture = openDocument.nodes.find(node => node.data.sourceUrl === link)?.data.image;
  if (typeof picture !== 'string' || !isAssetReference(picture)) return;
  // The file is the same picture, also for what was made from it.
  patchKoubo(id, state => mapTexts(state, text => (text === link ? picture : text)));
}

/**
 * A production that was made from a picture in its first seconds has only the maker's link, which runs out. It gets the
 * picture's file as soon as that is there. Answers how to stop.
 */
export function followPortraits(): () => void {
  const takeFiles = () => {
    if (!isCanvasReadonly()) for (const node of openDocument.nodes) takeFile(node);
  };
  takeFiles();
  return openDocument.subscribe('nodes', takeFiles);
}
