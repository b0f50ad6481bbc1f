import { hasSeveralImages } from '@/canvas/model/nodeContent';
import { rerunFailureOf } from '@/canvas/model/previousResult';
import { partlyMade } from '@/canvas/model/runFields';
import { ErrorOverlay } from '../run/ErrorOverlay';
import { canReconnect } from '../run/waysOut';
import styles from './body.module.css';
import { isGridOpen, missingMediaLabel, noticeBesideMedium, shouldShowMissingPlaceholder } from './bodyRules';
import { type MediaBodyProps, NodeMediaContent } from './NodeMediaContent';
import { MultiImageBar } from './pictures/MultiImageBar';
import { StackedCards } from './pictures/StackedCards';
import { FetchRestButton, MissingMediaBadge, RerunFailure } from './placeholders';

/** A node with media: the medium, the other pictures of its run behind it, and what is to be said about its file. */
export function MediaFrame(props: MediaBodyProps) {
  const { node, media } = props;
  const { data } = node;
  const isStack = hasSeveralImages(data) && !isGridOpen(data) && !node.lodActive;
  const isMarked = data.mediaMissing && data.status !== 'error' && !shouldShowMissingPlaceholder(data, media);
  // Some pictures of the run are missing. The node's details say why.
  const isPartial = data.status === 'success' && data.errorMessage?.startsWith(partlyMade);
  const notice = !isMarked && !isPartial && noticeBesideMedium(data);
  return (
    <div className={`velmor-node-media ${styles.frame}`}>
      {isStack && <StackedCards node={node} />}
      <div className={styles.card}>
        <NodeMediaContent {...props} />
        {isMarked && <MissingMediaBadge label={missingMediaLabel(data)} />}
        {isPartial && !isMarked && !canReconnect(data) && <MissingMediaBadge label={partlyMade} />}
        {isPartial && canReconnect(data) && (
          <FetchRestButton nodeId={node.id} label={`${partlyMade} · 取回其余`} />
        )}
        {rerunFailureOf(data) && <RerunFailure nodeId={node.id} data={data} />}
        {notice && <MissingMediaBadge label={notice} />}
        <ErrorOverlay node={node} />
        {isStack && <MultiImageBar node={node} />}
      </div>
    </div>
  );
}
