import { History } from 'lucide-react';
import { openDocument } from '@/canvas/model/openDocument';
import { Chip } from '@/kit/controls/Chip';
import { requestSelection } from '../pool/actions';
import { useCandidates, useReferences } from '../store';

/** The references of the last run, once neither the strip nor the pool holds any. */
export function useRestorableIds(): string[] {
  const lastRunNodeIds = useCandidates(candidates => candidates.lastRunNodeIds);
  const isEmpty = useReferences(references => references.candidateItems.length === 0);
  return isEmpty ? lastRunNodeIds.filter(id => openDocument.node(id)) : [];
}

export function RestoreNotice({ nodeIds }: { nodeIds: string[] }) {
  return (
    <Chip
      onSelect={() => requestSelection(nodeIds)}
      onRemove={() => useCandidates.setState({ lastRunNodeIds: [] })}
    >
      <History size={13} aria-hidden />
      恢复上次的 {nodeIds.length} 个参考
    </Chip>
  );
}
