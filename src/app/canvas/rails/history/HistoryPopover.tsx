import { MediaThumb } from '@/canvas/view/mentions/thumbs';
import { NodeList } from '../../search/NodeList';
import { showNode } from '../../search/showNode';
import { RailPanel } from '../RailPanel';
import { NoHistory } from './HistoryGrid';
import { useGenerationHistory } from './historyView';

/** The left rail's history: pictures and films in one list, with what they were made from. */
export function HistoryPopover() {
  const items = useGenerationHistory().filter(({ tab }) => tab !== 'audio');
  return (
    <RailPanel label="历史">
      {items.length === 0 ? (
        <NoHistory />
      ) : (
        <NodeList
          label="历史"
          items={items}
          faceOf={({ tab, thumb }) => <MediaThumb kind={tab} url={thumb} />}
          onChoose={({ nodeId }) => showNode(nodeId)}
        />
      )}
    </RailPanel>
  );
}
