import { Check } from 'lucide-react';
import { useEffect, useMemo } from 'react';
import { useOpenDocument, useOpenNode } from '@/canvas/model/hooks';
import type { CanvasNode } from '@/canvas/model/records';
import { createLog } from '@/common/log';
import { exitReferencePick, referencePickStore } from '../modes/referencePick';
import { buildPickCandidates, type PickCandidate, picturesOnly, referenceKindsOf } from './pickCandidates';
import styles from './picking.module.css';
import { pickNode } from './pickNode';
import { ReplaceTopBar } from './ReplaceTopBar';
import { overBox, Spotlight, swallow, takesPresses } from './Spotlight';
import { useShownNodes } from './useShownNodes';
import { useWorkbenchCardRect } from './useWorkbenchCardRect';

const log = createLog('ReferencePickLayer');

/** While the user picks references, or a picture for a slice, by clicking nodes. */
export function ReferencePickLayer() {
  const { active, targetNodeId, purpose } = referencePickStore();
  const target = useOpenNode(targetNodeId ?? '');
  const hasTarget = target !== undefined;
  useEffect(() => {
    if (active && hasTarget) log.info('激活，targetNodeId:', targetNodeId);
    else if (active) exitReferencePick();
  }, [active, hasTarget, targetNodeId]);
  if (!active || !target) return null;
  const isSlice = purpose === 'slice-replace';
  return (
    <>
      <PickZones target={target} isSlice={isSlice} />
      <ReplaceTopBar isSlice={isSlice} />
    </>
  );
}

function PickZones({ target, isSlice }: { target: CanvasNode; isSlice: boolean }) {
  const connections = useOpenDocument('connections');
  const supportedKinds = useMemo(
    () => (isSlice ? picturesOnly : referenceKindsOf(target)),
    [isSlice, target],
  );
  const candidates = buildPickCandidates({
    nodes: useShownNodes(),
    edges: isSlice ? [] : connections,
    targetNodeId: target.id,
    supportedKinds,
  });
  return (
    <Spotlight
      lit={candidates.filter(({ state }) => state !== 'disabled')}
      card={useWorkbenchCardRect(target.id)}
    >
      {candidates.map(candidate => (
        <PickHotZone key={candidate.nodeId} candidate={candidate} isSlice={isSlice} />
      ))}
    </Spotlight>
  );
}

function titleOf({ state, label }: PickCandidate, isSlice: boolean): string {
  if (state === 'disabled') return isSlice ? '该节点没有图片' : '该节点不能作为参考';
  if (isSlice) return `用 ${label} 替换`;
  return state === 'connected' ? '取消参考' : `选择 ${label}`;
}

function PickHotZone({ candidate, isSlice }: { candidate: PickCandidate; isSlice: boolean }) {
  const { state } = candidate;
  const title = titleOf(candidate, isSlice);
  return (
    <button
      type="button"
      className={styles.zone}
      style={overBox(candidate)}
      aria-label={title}
      aria-disabled={state === 'disabled'}
      title={state === 'disabled' ? title : undefined}
      data-state={state}
      {...takesPresses}
      onClickCapture={event => {
        swallow(event);
        pickNode(candidate);
      }}
    >
      {state !== 'disabled' && <span className={styles.tag}>{title}</span>}
      {state === 'connected' && <Check className={styles.badge} />}
    </button>
  );
}
