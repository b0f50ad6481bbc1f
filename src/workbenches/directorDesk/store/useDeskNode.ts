/*
 * Ties the desk's life to one node: opening it, filling in a backdrop, saving and releasing it.
 * The hook opens the node in an effect that runs again whenever the node id changes or a canvas is
 * installed. The offered backdrop is stored in the background, so its result may come after the
 * desk has moved on. Saving and leaving both take account of pictures still being taken.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import { onCanvasInstalled } from '@/canvas/model/openHistory';
import { createLog } from '@/common/log';
import { isSamePicture } from '@/generation/results/samePicture';
import { toast } from '@/kit/dialogs/toast';
import { addLeaveGuard } from '@/projects/leaving/leaveGuards';
import { persistLibraryMedia } from '@/storage/assets/persistMedia';
import { offeredBackdrop } from '../document/offeredBackdrop';
import { hasOwnBackdrop, takeBackdrop } from '../scene/assets';
import { activeDirectorNode, type DeskNode, openDeskNode } from './deskNode';
import { director, useDirectorStore } from './director';
import { startLoading } from './loading';
import { capturesTaken } from './takeCaptures';

const log = createLog('DirectorDesk');

/** Makes the picture connected to the node the backdrop, unless the user has chosen another one. */
async function takeOfferedBackdrop(node: DeskNode): Promise<void> {
  const offered = offeredBackdrop(node.nodeId, openDocument);
  const { project } = useDirectorStore.getState();
  if (!offered || hasOwnBackdrop(project) || isSamePicture(offered.url, project.takenBackdrop)) return;
  const { url: source, ...described } = offered;
  const url = await persistLibraryMedia(source, 'image');
  // Storing the picture takes time, and the desk may have been released or bound anew meanwhile.
  // Comparing the node object itself drops a result that comes too late.
  if (activeDirectorNode() === node)
    director.adopt(desk => takeBackdrop(desk, { ...described, url }, source));
}

/** Binds the desk to a node while its window is open. Answers false until the scene has loaded. */
export function useDeskNode(nodeId: string, onClose: () => void): boolean {
  const [isOpen, setIsOpen] = useState(false);
  const close = useEffectEvent(onClose);
  const [canvas, setCanvas] = useState({});
  // A new object is unequal to the last one, which is enough to make the effect below release the
  // node and open it again.
  useEffect(() => onCanvasInstalled(() => setCanvas({})), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a project that loads anew may bring another scene.
  useEffect(() => {
    const node = openDeskNode(nodeId);
    if (!node) {
      toast.error('场景数据无法读取');
      close();
      return;
    }
    setIsOpen(true);
    takeOfferedBackdrop(node)
      .catch(error => log.warn('画布图片没能作为背景', error))
      .finally(startLoading());
    // The first save keeps the present state without waiting for pictures. The second adds the
    // captures that reached the open desk in the meantime.
    async function save() {
      node?.save();
      await capturesTaken();
      node?.save();
    }
    const withdraw = addLeaveGuard({ save, leave: () => save().then(() => true) });
    return () => {
      node.release();
      // The guard outlives the desk until the captures end, since a late one still writes to the
      // closed node and is dropped once its project has been left.
      void capturesTaken().then(withdraw);
    };
  }, [nodeId, canvas]);
  return isOpen;
}
