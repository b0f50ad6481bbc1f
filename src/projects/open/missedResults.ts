import type { DocumentStore } from '@/canvas/model/documentStore';
import { applyMissedWrites } from '@/canvas/model/missedWrites';
import type { MissedWriteJournal } from '@/storage/missedWrites/missedWriteJournal';
import type { SaveCurrentProject } from '../saving/saveCurrentProject';

interface Collaborators {
  document: Pick<DocumentStore, 'nodes' | 'setNodes' | 'subscribe'>;
  isReadonly: () => boolean;
  projectId: () => string | undefined;
  journal: Pick<MissedWriteJournal, 'size' | 'takeMatching'>;
  save: SaveCurrentProject;
}

/**
 * A result that comes while its node is deleted waits in the journal. Undo may bring the node back; then it gets the
 * result. Answers how to stop.
 */
export function startMissedResults({
  document,
  isReadonly,
  projectId,
  journal,
  save,
}: Collaborators): () => void {
  return document.subscribe('nodeIds', () => {
    const missed =
      isReadonly() || journal.size === 0 ? [] : journal.takeMatching(document.nodes, projectId());
    if (missed.length === 0) return;
    document.setNodes(nodes => applyMissedWrites(nodes, missed));
    // They have left the journal, so they must not wait for the next change.
    void save({ updateProjectListState: false });
  });
}
