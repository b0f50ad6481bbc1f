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
  /** Ends any typing or dragging, and writes the scene into the node. */
  save(): void;
  /** Saves, and leaves the node. */
  release(): void;
}

let active: DeskNode | undefined;

/** The node that the open desk edits. */
export const activeDirectorNode = () => active;

/** Completes a field that is being edited and a drag under way, so that they are saved too. */
function endGestures(): void {
  leaveFocusedField();
  while (useDirectorStore.getState().undoBatchDepth > 0) director.endUndoBatch();
}

/**
 * Opens a node's scene in the desk. Changes are written back to the node in the pauses. Nothing when this version can't
 * read the scene, such as a newer version's: then the node stays as it is.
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
    // On another canvas, a copy or an older version of the project may have a node with the same id.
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
