import { openDocument } from '@/canvas/model/openDocument';
import { installedCanvas } from '@/canvas/model/openHistory';
import type { CanvasNodeData } from '@/canvas/model/records';
import { leaveFocusedField } from '@/kit/keys';
import { changeWorkbench } from '@/projects/nodeWork';
import { readDirectorScene } from '../document/readScene';
import { director, useDirectorStore } from './director';
import { storedSceneOf } from './storedScene';

const writeDelayMs = 180;

/** A node that the desk edits. */
export interface DeskNode {
  nodeId: string;
  /** Ends what the user is doing, and writes everything into the node. */
  save(): void;
  /** Saves, and leaves the node. */
  release(): void;
}

let active: DeskNode | undefined;

/** The node that the open desk edits. */
export const activeDirectorNode = () => active;

/** A field that is still typed in, or a drag under way, belongs to what is saved. */
function endGestures(): void {
  leaveFocusedField();
  while (useDirectorStore.getState().undoBatchDepth > 0) director.endUndoBatch();
}

/**
 * Shows a node's scene in the desk and writes its changes back, gathered. Nothing when the node holds a scene
 * that can't be read, such as a newer version's: it stays as it is.
 */
export function openDeskNode(nodeId: string): DeskNode | undefined {
  let text = storedSceneOf(openDocument.node(nodeId)?.data as CanvasNodeData | undefined);
  if (text && !readDirectorScene(text)) return undefined;
  active?.release();

  let waiting: ReturnType<typeof setTimeout> | undefined;
  const canvas = installedCanvas();

  function flush(): void {
    if (waiting === undefined) return;
    clearTimeout(waiting);
    waiting = undefined;
    // A copy of the project, or another version of it, has a node with the same id.
    if (text && canvas === installedCanvas()) {
      const directorDeskProject = text;
      changeWorkbench(nodeId, () => ({ directorDeskProject }));
    }
  }

  const node: DeskNode = {
    nodeId,
    save() {
      endGestures();
      flush();
    },
    release() {
      if (active !== node) return;
      node.save();
      active = undefined;
      director.setDirectorStorageAdapter(undefined);
      director.releaseScopedScene();
    },
  };

  active = node;
  director.setDirectorStorageAdapter({
    read: () => text,
    write(_key, next) {
      text = next;
      clearTimeout(waiting);
      waiting = setTimeout(flush, writeDelayMs);
    },
  });
  director.openScopedScene(nodeId);
  return node;
}
