import { ScanSearch } from 'lucide-react';
import { focusEditorStore } from '../modes/focusEditor';
import { buildPickCandidates, type PickCandidate, picturesOnly } from './pickCandidates';
import styles from './picking.module.css';
import { overBox, Spotlight, swallow, takesPresses } from './Spotlight';
import { useShownNodes } from './useShownNodes';
import { useWorkbenchCardRect } from './useWorkbenchCardRect';

/** Lights the pictures while the user frames a region of one. All other nodes take no clicks. */
export function FocusPickSpotlight() {
  return focusEditorStore(state => state.active) && <PictureSpotlight />;
}

function PictureSpotlight() {
  const { focusedNodeId, workbenchNodeId } = focusEditorStore();
  const candidates = buildPickCandidates({ nodes: useShownNodes(), supportedKinds: picturesOnly });
  const isPickable = ({ nodeId, state }: PickCandidate) => nodeId === focusedNodeId || state !== 'disabled';
  return (
    <Spotlight lit={candidates.filter(isPickable)} card={useWorkbenchCardRect(workbenchNodeId)}>
      {candidates.map(candidate =>
        isPickable(candidate) ? (
          <div
            key={candidate.nodeId}
            className={styles.ring}
            style={overBox(candidate)}
            data-focused={candidate.nodeId === focusedNodeId || undefined}
          >
            {candidate.nodeId === focusedNodeId && <ScanSearch className={styles.badge} />}
          </div>
        ) : (
          <div
            key={candidate.nodeId}
            className={styles.blocker}
            style={overBox(candidate)}
            {...takesPresses}
            onClickCapture={swallow}
          />
        ),
      )}
    </Spotlight>
  );
}
