import { together } from '@/common/together';
import type { DocumentStore } from './documentStore';
import { type CanvasNode, type CanvasNodeData, isContent } from './records';
import { clearedErrorFields } from './runFields';

type Patch = Record<string, unknown>;

/** A launcher that isn't running loses its mark. One that was cut off becomes a config node, to be started again. */
function launcherResetPatch(data: CanvasNodeData): Patch | undefined {
  const { launcherRestorable, status, image, video, audio, images } = data;
  if (!launcherRestorable || status === 'loading') return undefined;
  const hasEnded =
    status === 'success' || status === 'error' || image || video || audio || images?.some(Boolean);
  if (hasEnded) return { launcherRestorable: undefined };
  return { ...clearedErrorFields, launcherRestorable: undefined, status: undefined, configNode: true };
}

interface LauncherResetOptions {
  document: Pick<DocumentStore, 'nodes' | 'subscribe'>;
  /** Records no history. */
  updateNodeData(nodeId: string, patch: Patch): void;
  isReadonly(): boolean;
  subscribeToReadonly(listener: () => void): () => void;
}

/** Looks at every node that has changed since the last look. Answers how to stop. */
export function startLauncherReset({
  document,
  updateNodeData,
  ...access
}: LauncherResetOptions): () => void {
  let seen: readonly CanvasNode[] = [];
  function resetChanged() {
    if (access.isReadonly()) return;
    const before = seen;
    seen = document.nodes;
    for (const node of seen.filter((candidate, index) => candidate !== before[index])) {
      const patch = isContent(node) && launcherResetPatch(node.data);
      if (patch) updateNodeData(node.id, patch);
    }
  }
  resetChanged();
  return together(document.subscribe('nodes', resetChanged), access.subscribeToReadonly(resetChanged));
}
