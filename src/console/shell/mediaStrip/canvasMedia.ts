import { create } from 'zustand';
import { openDocument } from '@/canvas/model/openDocument';
import { isEqual } from '@/canvas/model/plainValues';
import type { ByKind, ConsoleReferenceItem } from '../../references/records';
import { buildReferenceItem } from '../../references/selection/items';
import { byKind, ofKind } from '../../references/selection/kinds';

/** The media of the canvas, the newest first. */
export const useCanvasMedia = create<ByKind<ConsoleReferenceItem[]>>(() => byKind(() => []));

/** Drags and runs change nodes many times a second, and hardly ever their media. */
const restMs = 250;

function listMedia(): void {
  const items = openDocument.nodes.flatMap(node => buildReferenceItem(node) ?? []).reverse();
  const current = useCanvasMedia.getState();
  useCanvasMedia.setState(
    byKind(kind => {
      const next = ofKind(items, kind);
      return isEqual(next, current[kind]) ? current[kind] : next;
    }),
  );
}

export function startCanvasMedia(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  listMedia();
  const stop = openDocument.subscribe('nodes', () => {
    timer ??= setTimeout(() => {
      timer = undefined;
      listMedia();
    }, restMs);
  });
  return () => {
    stop();
    clearTimeout(timer);
  };
}
