import { type ConnectionState, useConnection } from '@xyflow/react';
import { useEffect, useMemo } from 'react';
import { createPortal } from 'react-dom';
import { findNodeElement } from '../nodeElement';
import { contentNodeAt } from '../projection/layout';
import { projection } from '../projection/projection';
import { isValidConnection, proposedPair } from './connectionRules';
import styles from './edges.module.css';

/** Finds the node at which the line that is being drawn points. */
function aimOf({ fromNode, fromHandle, toHandle, to }: ConnectionState) {
  if (!fromNode) return {};
  const isSourceOntoSource =
    fromHandle.type === 'source' && toHandle?.type === 'source' && toHandle.nodeId !== fromNode.id;
  return {
    startId: fromNode.id,
    handleType: fromHandle.type,
    underId: contentNodeAt(projection.layout(), to)?.id,
    wrongHandleOf: isSourceOntoSource ? toHandle.nodeId : undefined,
  };
}

/** Tells, while a line is drawn, that it can't be connected where it points. */
export function ConnectionFeedback() {
  const { startId, handleType, underId, wrongHandleOf } = useConnection(aimOf);
  const isRefusedByRule = useMemo(() => {
    if (!startId || !handleType || !underId || underId === startId) return false;
    return !isValidConnection(proposedPair(startId, handleType, underId));
  }, [startId, handleType, underId]);
  const isRefused = isRefusedByRule || wrongHandleOf !== undefined;
  useEffect(() => {
    document.body.classList.toggle('connection-refused', isRefused);
    return () => document.body.classList.remove('connection-refused');
  }, [isRefused]);

  const handle = wrongHandleOf && findNodeElement(wrongHandleOf)?.querySelector('.react-flow__handle.source');
  if (!handle) return null;
  const { left, top, height } = handle.getBoundingClientRect();
  return createPortal(
    <div className={styles.refusal} style={{ left: left - 14, top: top + height / 2 }}>
      无法连接
    </div>,
    document.body,
  );
}
